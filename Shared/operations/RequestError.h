#pragma once

#include "backend/APIExceptions.h"

namespace Velmora {

/// Why a question about keywords got no answer, as far as the user can do something about it.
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
