/* Looks for the way to the learning site above the page, then above the page that has opened this one. */
function findApi(page) {
    for (var steps = 0; steps < 10; steps++) {
        if (page.API) {
            return page.API;
        }
        if (page.parent === page) {
            return page.opener ? findApi(page.opener) : null;
        }
        page = page.parent;
    }

    return null;
}

var api = findApi(window);
var start = new Date();
var isOver = false;

function get(name) {
    return api ? api.LMSGetValue(name) : '';
}

function set(name, value) {
    if (api) {
        api.LMSSetValue(name, String(value));
    }
}

function twoDigits(number) {
    return (number < 10 ? '0' : '') + number;
}

/* Everything is saved in the very moment in which the page is closed. */
function finish() {
    var seconds = Math.round((new Date() - start) / 1000);

    if (!api || isOver) {
        return;
    }
    isOver = true;
    set(
        'cmi.core.session_time',
        twoDigits(Math.floor(seconds / 3600)) +
            ':' +
            twoDigits(Math.floor(seconds / 60) % 60) +
            ':' +
            twoDigits(seconds % 60),
    );
    api.LMSFinish('');
}

if (api) {
    api.LMSInitialize('');
}
window.onunload = finish;
window.onpagehide = finish;
