import { CorePlatform } from '@core/services/platform';
import type { AreaEditor } from './area-editor';
import { changeTag } from './editable-html';

export interface EditorCommand {
    /** The name of the command, or the tag of a block. */
    name: string;

    /** "block" for a paragraph or heading, otherwise the tag of the style that the command toggles. */
    parameters?: string;
}

/** Tags of the styles that the toolbar shows as active. */
export const STYLES = ['strong', 'em', 'u', 'strike', 'p', 'h3', 'h4', 'h5', 'ul', 'ol'];

/** Maps equivalent tags, as Squire or a site writes them, to the tags in `STYLES`. */
const SAME_STYLE: Record<string, string> = { b: 'strong', i: 'em', s: 'strike', del: 'strike' };
const EDITED_TAGS: Record<string, string> = { strong: 'B', em: 'I', u: 'U', strike: 'S' };

/** Blocks whose tag can be changed to a heading. Other blocks, such as list items, get the heading as a child. */
const LINE = /^(p|div|h[1-6]|pre|address)$/;

/** Applies a command to the selection. */
export function runCommand(editor: AreaEditor, { name, parameters }: EditorCommand): void {
    if (parameters === 'block') {
        changeBlocks(editor, name);
    } else if (parameters === 'ul' || parameters === 'ol') {
        toggleList(editor, parameters);
    } else if (parameters) {
        editor.toggleStyle(EDITED_TAGS[parameters]);
    }
    // If the toolbar was used with the keyboard, it has the focus.
    editor.focus();
}

/** Returns the styles at the end of the selection, or none if the selection ends outside the area. */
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

function toggleList(editor: AreaEditor, tag: 'ul' | 'ol'): void {
    const { startContainer } = editor.getSelection();
    const element = startContainer instanceof Element ? startContainer : startContainer.parentElement;
    const list = element?.closest('ul, ol');

    if (list?.localName === tag && editor.getRoot().contains(list)) {
        editor.removeList();
    } else if (tag === 'ul') {
        editor.makeUnorderedList();
    } else {
        editor.makeOrderedList();
    }
}

function changeBlocks(editor: AreaEditor, tag: string): void {
    editor.saveUndoState();
    const { startContainer, startOffset, endContainer, endOffset } = editor.getSelection();
    const blocks: HTMLElement[] = [];
    editor.forEachBlock(block => void blocks.push(block), false);

    // Moving the selected nodes clears the selection, so it is restored afterwards.
    const changed = new Map<Node, Node>(blocks.map(block => [block, changeBlock(block, tag)]));
    const range = document.createRange();
    range.setStart(changed.get(startContainer) ?? startContainer, startOffset);
    range.setEnd(changed.get(endContainer) ?? endContainer, endOffset);
    editor.setSelection(range);
}

function changeBlock(block: HTMLElement, tag: string): HTMLElement {
    if (LINE.test(block.localName)) {
        return changeTag(block, tag);
    }

    const line = document.createElement(tag);
    line.append(...block.childNodes);
    block.append(line);

    return line;
}

/** Returns the command for a keyboard shortcut, if the event is one. */
export function findShortcut({ code, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): EditorCommand | undefined {
    return getShortcutCommands()[getShortcutId({ code, altKey, ctrlKey, metaKey, shiftKey })];
}

type Keys = Pick<KeyboardEvent, 'code'> & Partial<Pick<KeyboardEvent, 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>>;

/** Shortcuts are defined by physical key (`code`), so that they work with every keyboard layout. */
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
