import { CorePlatform } from '@core/services/platform';

export interface EditorCommand {
    /** The browser's name of the command, or the tag of a block. */
    name: string;

    /** "block" for a kind of paragraph, otherwise the tag of the style that the command switches. */
    parameters?: string;
}

/** Tags of the styles that the toolbar shows as active. */
export const STYLES = ['strong', 'em', 'u', 'strike', 'p', 'h3', 'h4', 'h5', 'ul', 'ol'];

/** What browsers and sites write for the same. */
const SAME_STYLE: Record<string, string> = { b: 'strong', i: 'em', s: 'strike', del: 'strike' };

/** Changes what is selected in the area. */
export function runCommand(area: HTMLElement, { name, parameters }: EditorCommand): void {
    // After a press on a key, the focus is on the toolbar. The selection is still there.
    area.focus();

    if (parameters === 'block') {
        document.execCommand('formatBlock', false, `<${name}>`);

        return;
    }

    document.execCommand(name);
    if (parameters === 'ul' || parameters === 'ol') {
        releaseLists(area);
    } else if (!getSelection()?.isCollapsed) {
        // Without a selection, the browser remembers the style for the next letter only as long as nothing is moved.
        normalizeStyles(area);
    }
}

/** The styles of the place where the selection ends; none when that is outside the area. */
export function findActiveStyles(area: HTMLElement): string[] {
    const node = getSelection()?.focusNode;
    if (!node || !area.contains(node)) {
        return [];
    }

    const styles: string[] = [];
    for (let element = node as Node | null; element && element !== area; element = element.parentNode) {
        const name = element.nodeName.toLowerCase();
        styles.push(SAME_STYLE[name] ?? name);
    }

    return styles.filter(style => STYLES.includes(style));
}

/** Gives styles the tags that say what is meant. */
export function normalizeStyles(area: HTMLElement): void {
    replaceTags(area, 'b', 'strong');
    replaceTags(area, 'i', 'em');
}

/** The content and the attributes stay, and so does the selection. */
function replaceTags(area: HTMLElement, originTag: string, destinationTag: string): void {
    changeElements(area, originTag, element => {
        const replacement = document.createElement(destinationTag);
        [...element.attributes].forEach(attribute =>
            replacement.setAttributeNode(element.removeAttributeNode(attribute)),
        );
        replacement.append(...element.childNodes);
        element.replaceWith(replacement);
    });
}

/** The command that the keys of an event stand for. */
export function findShortcut({ code, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): EditorCommand | undefined {
    return getShortcutCommands()[getShortcutId({ code, altKey, ctrlKey, metaKey, shiftKey })];
}

type Keys = Pick<KeyboardEvent, 'code'> & Partial<Pick<KeyboardEvent, 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>>;

/** By the places of the keys, which are the same in every language. */
function getShortcutCommands(): Record<string, EditorCommand> {
    const main: Partial<Keys> = CorePlatform.isIOS() ? { metaKey: true } : { ctrlKey: true };
    const block: Partial<Keys> = CorePlatform.isIOS()
        ? { altKey: true, ctrlKey: true }
        : { altKey: true, shiftKey: true };

    return {
        [getShortcutId({ code: 'KeyB', ...main })]: { name: 'bold', parameters: 'strong' },
        [getShortcutId({ code: 'KeyI', ...main })]: { name: 'italic', parameters: 'em' },
        [getShortcutId({ code: 'KeyU', ...main })]: { name: 'underline', parameters: 'u' },
        [getShortcutId({ code: 'Digit3', ...block })]: { name: 'h3', parameters: 'block' },
        [getShortcutId({ code: 'Digit4', ...block })]: { name: 'h4', parameters: 'block' },
        [getShortcutId({ code: 'Digit5', ...block })]: { name: 'h5', parameters: 'block' },
        [getShortcutId({ code: 'Digit7', ...block })]: { name: 'p', parameters: 'block' },
    };
}

function getShortcutId({ code, altKey, ctrlKey, metaKey, shiftKey }: Keys): string {
    return [code, altKey && 'alt', ctrlKey && 'ctrl', metaKey && 'meta', shiftKey && 'shift'].filter(Boolean).join('+');
}

/** Browsers leave a new list inside the paragraph that it was made of, where no list can be once the text is read again. */
function releaseLists(area: HTMLElement): void {
    changeElements(area, 'p:has(> ul, > ol)', paragraph => paragraph.replaceWith(...paragraph.childNodes));
}

/** Moving what is selected drops the selection, though it is still there. */
function changeElements(area: HTMLElement, selector: string, change: (element: Element) => void): void {
    const elements = area.querySelectorAll(selector);
    const selection = getSelection();
    if (!elements.length || !selection) {
        return;
    }

    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    elements.forEach(change);

    if (anchorNode?.isConnected && focusNode?.isConnected) {
        selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    }
}
