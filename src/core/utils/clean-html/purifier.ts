import createPurifier, { type Config, type DOMPurify } from 'dompurify';
import { CoreConstants } from '@core/constants';
import type { SiteHtmlKind } from '../clean-html';
import { FRAME_RIGHTS } from '../frame-rights';
import { cleanInlineStyle, isolateSheet } from './style-sheets';

/** Form fields by themselves. A form of the text's own could send what is typed anywhere, so `form` is never allowed. */
const FIELDS = ['input', 'select', 'optgroup', 'option', 'datalist', 'textarea', 'label', 'fieldset', 'legend'];

const CONFIG: Config = {
    // Elements, not text: what is parsed twice can change its meaning between the two. And it's faster.
    RETURN_DOM_FRAGMENT: true,
    // A text that begins with a formula would lose it to the document's head.
    FORCE_BODY: true,
    ADD_TAGS: [
        'iframe',
        'script', // Formulas only, see `treatScript`.
        'style', // For what stands in the text only, see `isolateSheet`.
        'use', // Parts of the same drawing only.
        // Without these the source of a MathML formula stands behind the formula as text.
        ...['semantics', 'annotation', 'mprescripts', 'none'],
    ],
    ADD_ATTR: ['target', 'allow', 'allowfullscreen', 'frameborder', 'scrolling', 'sandbox', 'referrerpolicy', 'usemap'],
    FORBID_TAGS: ['form', 'dialog', 'template', 'slot', 'menuitem', 'marquee', 'output', ...FIELDS],
    FORBID_ATTR: [
        // What lies in the browser's top layer is above the app, whatever holds it.
        ...['popover', 'popovertarget', 'popovertargetaction', 'command', 'commandfor'],
        ...['slot', 'part', 'exportparts', 'nonce', 'inert', 'autofocus'],
    ],
    // Of addresses with a scheme, only those that the app opens. Pictures and media may also be data.
    ALLOWED_URI_REGEXP: new RegExp(
        `^(?:(?:https?|mailto|tel|${CoreConstants.CONFIG.customurlscheme}):|[^a-z]|[a-z+.-]+(?:[^a-z+.\\-:]|$))`,
        'i',
    ),
};

const QUESTION_CONFIG: Config = {
    ...CONFIG,
    // The app itself puts its icons for right and wrong into a question before it shows it.
    ADD_TAGS: [...(CONFIG.ADD_TAGS as string[]), 'ion-icon'],
    ADD_ATTR: [...(CONFIG.ADD_ATTR as string[]), 'tappable'],
    // A style sheet could read what fields hold, by loading a picture for each beginning.
    FORBID_TAGS: ['style', ...(CONFIG.FORBID_TAGS as string[]).filter(tag => !FIELDS.includes(tag))],
};

const NOTICE_CONFIG: Config = {
    ...CONFIG,
    FORBID_TAGS: [...(CONFIG.FORBID_TAGS as string[]), 'iframe', 'object', 'embed', 'video', 'audio'],
};

const CONFIGS: Record<SiteHtmlKind, Config> = { text: CONFIG, notice: NOTICE_CONFIG, question: QUESTION_CONFIG };

/** What a frame may ask the device for. Camera, microphone and place would be asked for in the app's name. */
const FRAME_FEATURES =
    /^(accelerometer|autoplay|clipboard-write|encrypted-media|fullscreen|gyroscope|picture-in-picture|web-share)$/;

/**
 * Names that the app or its libraries look for on the window before they exist there. An element with such an id would be
 * found instead. Keep it in step with what the code reads from `window`.
 */
const GLOBALS =
    /^(Q|MathJax|grecaptcha|videojs|vttjs|WebVTT|OGV.*|Ionic|Capacitor|cordova|WKUserScript|earlyDatabaseWorker|automatedApp|behat)$/;

/** Elements whose ids and names the page's own members give way to. */
const NAMED_BY_PAGE = /^(img|form|object|embed|iframe|input|select|textarea|button|output|fieldset)$/i;

/**
 * The purifier drops every attribute with "-->" or "</title" in it. In these it is only words, such as those that a learner
 * typed into a field; without them the next "save" would delete the answer.
 */
const WORDS = /^(value|alt|title|placeholder|label|aria-label|data-[\w-]+)$/;

const XHTML = 'http://www.w3.org/1999/xhtml';
const MATHML = 'http://www.w3.org/1998/Math/MathML';

/** Relative ones included. */
const WEB_ADDRESS = /^(?:https?:|[^#:][^:/?#]*(?:[/?#]|$))/i;

const WINDOW_OPEN = /window\.open(?:WindowSafely)?\(\s*(["'])(.+?)\1/i;

const purifiers: Partial<Record<SiteHtmlKind, DOMPurify>> = {};

/** Callers use `cleanHtml`. */
export function purify(html: string, kind: SiteHtmlKind): DocumentFragment {
    const purifier = (purifiers[kind] ??= createPurifierFor(kind));

    // Nothing comes back for a text that begins with a set of frames.
    const content = (purifier.sanitize(html) as unknown as DocumentFragment | null) ?? new DocumentFragment();

    // A sheet can style the element that it stands in. That must not be the text's own box, which keeps the text in its place.
    if ([...content.children].some(child => child.nodeName === 'STYLE')) {
        const box = document.createElement('div');
        box.append(content);
        content.append(box);
    }

    return content;
}

/**
 * One for each kind: a purifier reads its configuration anew whenever it changes. And none of its `uponSanitize…` hooks:
 * with those it copies its lists for every text. Either takes longer than to clean a short text.
 */
function createPurifierFor(kind: SiteHtmlKind): DOMPurify {
    const purifier = createPurifier();
    purifier.setConfig(CONFIGS[kind]);

    purifier.addHook('beforeSanitizeElements', node => {
        if (node.nodeName === 'IFRAME') {
            treatFrame(node as HTMLIFrameElement);
        } else if (/^(object|embed)$/i.test(node.nodeName)) {
            showInFrame(node as Element);
        } else if (/^script$/i.test(node.nodeName)) {
            treatScript(node as HTMLScriptElement);
        } else if (/^style$/i.test(node.nodeName)) {
            isolateSheet(node as HTMLStyleElement);
        } else if (node.nodeName === 'BUTTON' && kind !== 'question') {
            // In a form of the app it would send it.
            (node as HTMLButtonElement).setAttribute('type', 'button');
        }
    });

    let harmless: [name: string, value: string][] = [];
    purifier.addHook('beforeSanitizeAttributes', element => {
        harmless = [];
        // Words come here too, and forms whose fields hide what is the form's own; the purifier removes those.
        const attributes = element.attributes instanceof NamedNodeMap ? [...element.attributes] : [];
        for (const { name, value } of attributes) {
            if (!isAllowed(element, name, value, kind)) {
                element.removeAttribute(name);
            } else if (name === 'style' && /[(\\]/.test(value)) {
                element.setAttribute(name, cleanInlineStyle(value));
            } else if (WORDS.test(name) || (/^(id|name)$/.test(name) && !NAMED_BY_PAGE.test(element.nodeName))) {
                harmless.push([name, value]);
            }
        }
    });
    purifier.addHook('afterSanitizeAttributes', element => {
        for (const [name, value] of harmless) {
            if (!element.hasAttribute(name)) {
                element.setAttribute(name, value);
            }
        }
    });

    return purifier;
}

/** What the purifier itself doesn't know or mind. */
function isAllowed(element: Element, name: string, value: string, kind: SiteHtmlKind): boolean {
    switch (name) {
        case 'id':
            return !GLOBALS.test(value);
        case 'name':
            return !GLOBALS.test(value) && element.nodeName !== 'IFRAME';
        case 'href':
        case 'xlink:href':
            return element.nodeName === 'use' ? value.startsWith('#') : element.namespaceURI !== MATHML;
        case 'src':
            // The icon's drawing becomes part of the page, so it is one of the app's own.
            return element.nodeName !== 'ION-ICON' || /^assets\/[\w/-]+\.svg$/.test(value);
        case 'data-app-url':
            return WEB_ADDRESS.test(value);
        case 'data-player-src':
            // Marks the place of an interactive content, which is shown in a frame.
            return kind !== 'notice';
        case 'data-setup':
            // Options of the media player, which can name a script to load. The app passes its own.
            return false;
        case 'onclick':
            keepWindow(element, value);

            return false;
        default:
            return true;
    }
}

/** What opens a window by a script goes on to do so, the way that the app opens marked elements. */
function keepWindow(element: Element, script: string): void {
    const url = WINDOW_OPEN.exec(script)?.[2] ?? '';
    const isLink = WEB_ADDRESS.test(element.getAttribute('href') ?? '');

    if (WEB_ADDRESS.test(url) && !isLink && !element.hasAttribute('data-app-url')) {
        element.setAttribute('data-app-url', url);
    }
}

/** Formulas are written as scripts that no browser runs. Whatever else calls itself a script goes. */
function treatScript(script: HTMLScriptElement): void {
    const type = script.getAttribute('type') ?? '';
    if (script.namespaceURI !== XHTML || !/^math\/(tex|mml)\s*(;[\s\w=]*)?$/i.test(type)) {
        return script.remove();
    }

    for (const { name } of [...script.attributes]) {
        if (name !== 'type' && name !== 'id') {
            script.removeAttribute(name);
        }
    }
    // The purifier takes "x<y" for markup.
    if (script.textContent.includes('<')) {
        script.textContent = script.textContent.replaceAll('<', '\\lt ');
    }
}

/** Texts can embed pages and documents in other ways, too. A frame shows the same, within its limits. */
function showInFrame(element: Element): void {
    const src = element.getAttribute('data') ?? element.getAttribute('src');
    // No browser plays Flash; the words for that case stay.
    if (!src || element.namespaceURI !== XHTML || !isForeignPage(src) || /\.swf\b/i.test(src)) {
        return;
    }

    const frame = element.ownerDocument.createElement('iframe');
    frame.setAttribute('src', src);
    for (const name of ['allowfullscreen', 'class', 'height', 'style', 'title', 'width']) {
        const value = element.getAttribute(name);
        if (value !== null) {
            frame.setAttribute(name, value);
        }
    }
    element.replaceWith(frame);
}

/** Other people's pages only: one of the app's own address (stored files have it) could read the account's token. */
function treatFrame(frame: HTMLIFrameElement): void {
    if (!isForeignPage(frame.getAttribute('src'))) {
        return frame.remove();
    }

    // Words for browsers without frames; the purifier takes them for hidden markup and would drop the frame.
    frame.textContent = '';
    frame.setAttribute('sandbox', FRAME_RIGHTS);
    frame.setAttribute(
        'allow',
        (frame.getAttribute('allow') ?? '')
            .split(';')
            .filter(feature => FRAME_FEATURES.test(feature.trim().split(/\s/)[0]))
            .join(';'),
    );
}

function isForeignPage(src: string | null): boolean {
    if (!src || !URL.canParse(src, location.href)) {
        return false;
    }

    const { origin, protocol } = new URL(src, location.href);

    return /^https?:$/.test(protocol) && origin !== location.origin;
}
