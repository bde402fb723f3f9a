#pragma once

#include "backend/APIExceptions.h"

namespace Velmora {

/// The reason why a request for keywords failed. SignIn means that the user has to sign in first. Server stands for all
/// other failures.
enum class RequestError { None = 0, SignIn = 1, Server = 2 };

inline RequestError GetRequestError(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const APIKRTAuthException&) {
        return RequestError::SignIn;
    } catch (const APIKRTEmptyAuthException&) {
        return RequestError::SignIn;
    } catch (...) {
        return RequestError::Server;
    }
}

} // namespace Velmora
