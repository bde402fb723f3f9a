// Connects a page with the class WebView in MacApp/previews/. Every page runs this script first.
(() => {
    'use strict';

    // A new page waits up to this time for its first pictures, so that text and pictures appear together.
    const PictureWaitMs = 120;
    // This many pictures of a page are loaded immediately, the others when the user scrolls to them.
    const MaxEagerPictures = 60;
    // The program reports the focused link to screen readers after this time. By then, the engine has reported the page
    // itself, so the link is read last.
    const FocusWaitMs = 50;

    const log = console.info.bind(console);
    // WebView ignores all messages that don't have the number of its latest page.
    let pageNumber = Number(location.search.slice(1));
    let latestNumber = pageNumber;
    let callQueue = Promise.resolve();

    // Two pages with the same name show the same about the same record, so the scroll position is kept. The title says
    // what the page shows, such as "Statistics". The first heading names the record.
    const getPageName = (title = document.title, body = document.body) =>
        `${title}: ${body?.querySelector('h1, h2')?.textContent}`;

    function sendMessage(kind, text = '') {
        log(`velmora:${pageNumber}:${kind}:${text}`);
    }

    function reportFocus() {
        setTimeout(() => sendMessage('focused'), FocusWaitMs);
    }

    // Waits until the page is visible in the window, which is long after an animation frame. The engine reports this
    // time only for elements with the attribute "elementtiming".
    function waitUntilPainted() {
        const mark = document.createElement('span');
        mark.setAttribute('elementtiming', 'presented');
        mark.style.cssText = 'position: fixed; left: 0; top: 0; color: transparent; user-select: none';
        mark.ariaHidden = 'true';
        mark.textContent = '.';
        return new Promise((resolve) => {
            const observer = new PerformanceObserver((list) => {
                if (!list.getEntries().some((it) => it.element === mark))
                    return;
                observer.disconnect();
                mark.remove();
                resolve();
            });
            observer.observe({type: 'element'});
            document.documentElement.append(mark);
        });
    }

    async function reportPage() {
        const reportedNumber = pageNumber;
        sendMessage('loaded');
        await waitUntilPainted();
        if (reportedNumber === pageNumber)
            sendMessage('painted');
    }

    // Returns null if the text is no longer available, because the program has already replaced it by a newer one.
    function fetchText(path) {
        return new Promise((resolve) => {
            const request = new XMLHttpRequest();
            request.open('GET', path);
            request.overrideMimeType('text/plain; charset=utf-8');
            request.onload = () => resolve(request.responseText);
            request.onerror = () => resolve(null);
            request.send();
        });
    }

    function waitUntilLoaded(picture) {
        return picture.complete || new Promise((resolve) => (picture.onload = picture.onerror = resolve));
    }

    // Replaces the page inside the same document, so that the view is never blank. If both pages have the same name,
    // the scroll position stays.
    async function replacePage(number, html) {
        const newDocument = new DOMParser().parseFromString(html, 'text/html');
        const pictures = [...newDocument.images];
        pictures.slice(MaxEagerPictures).forEach((picture) => (picture.loading = 'lazy'));
        const body = document.adoptNode(newDocument.body);
        const eagerPictures = pictures.slice(0, MaxEagerPictures);
        // With this setting, the engine shows the text only together with the pictures. Waiting for `decode()` would
        // have the same effect, but the page would appear one or two frames later.
        eagerPictures.forEach((picture) => (picture.decoding = 'sync'));
        const picturesLoaded = Promise.all(eagerPictures.map(waitUntilLoaded));
        await Promise.race([picturesLoaded, new Promise((resolve) => setTimeout(resolve, PictureWaitMs))]);

        const top = getPageName(newDocument.title, body) === getPageName() ? scrollY : 0;
        document.documentElement.style.cssText = newDocument.documentElement.style.cssText;
        document.title = newDocument.title;
        if (!body.isEqualNode(document.body)) {
            // If the whole old page was selected, the whole new page would be selected, too.
            getSelection().removeAllRanges();
            const focused = document.activeElement?.getAttribute('href');
            document.body = body;
            scrollTo(0, top);
            // If a link has opened a dialog, the page may change when the dialog closes. The focus stays on that link.
            const isSame = (link) => link.tabIndex >= 0 && link.getAttribute('href') === focused;
            const link = [...document.links].find(isSame);
            link?.focus({preventScroll: true});
            if (focused && !link)
                reportFocus();
        }
        pageNumber = number;
        reportPage();
    }

    // WebView calls this to run the function `name` of the page with a text. Without a name, the text is the next page.
    // If `isAddress` is true, the text must first be fetched from this address.
    function call(number, name, text, isAddress) {
        latestNumber = number;
        callQueue = callQueue
                        .then(async () => {
                            if (number !== latestNumber)
                                return;
                            const argument = isAddress ? await fetchText(text) : text;
                            if (argument !== null)
                                await (name ? window[name](argument) : replacePage(number, argument));
                        })
                        .catch(reportError);
    }

    // Replaces the colors of the page. The old ones stay until the new style sheet has loaded.
    function showTheme(address) {
        const oldSheets = [...document.querySelectorAll('link[href^="/theme.css"]')];
        if (oldSheets.length === 0 || oldSheets.at(-1).getAttribute('href') === address)
            return;
        const link = document.createElement('link');
        link.rel = 'stylesheet';
        link.href = address;
        link.onload = () => {
            oldSheets.forEach((old) => old.remove());
            dispatchEvent(new Event('themechanged'));
        };
        oldSheets.at(-1).after(link);
    }

    function handleClick(event) {
        const link = event.target.closest?.('a[href]');
        if (!link)
            return;
        event.preventDefault();
        // "detail" is 0 if a key or a screen reader has pressed the link.
        if (event.type === 'click')
            sendMessage(event.detail > 0 ? 'mouselink' : 'link', link.getAttribute('href'));
    }

    // The space key presses links that look like buttons. As everywhere in the program, this happens when the key is
    // released. The browser itself would scroll the page.
    function handleSpaceKey(event) {
        const button = event.key === ' ' && event.target.closest?.('a[role="button"]');
        if (!button)
            return;
        event.preventDefault();
        if (event.type === 'keyup')
            button.click();
    }

    addEventListener('focus', reportFocus);
    addEventListener('click', handleClick);
    addEventListener('auxclick', handleClick);
    addEventListener('keydown', handleSpaceKey);
    addEventListener('keyup', handleSpaceKey);
    // A page with scripts is loaded again for every change. The window's name survives that, so it stores the scroll
    // position.
    addEventListener('pagehide', () => (window.name = JSON.stringify([getPageName(), scrollY])));
    addEventListener('DOMContentLoaded', () => {
        const [previousName, top] = JSON.parse(window.name || '[]');
        if (previousName === getPageName())
            scrollTo(0, top);
    });
    // Don't wait for the event "load", because pictures from the web may take a long time.
    addEventListener('DOMContentLoaded', reportPage);
    window.velmora = {call, showTheme};
    window.app = {event_: (message) => sendMessage('event', message)};
})();
