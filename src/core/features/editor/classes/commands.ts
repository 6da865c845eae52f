import { CorePlatform } from '@core/services/platform';
import type { AreaEditor } from './area-editor';
import { changeTag } from './editable-html';

export interface EditorCommand {
    /** The name of the command, or the tag of a block. */
    name: string;

    /** "block" for a kind of paragraph, otherwise the tag of the style that the command switches. */
    parameters?: string;
}

/** Tags of the styles that the toolbar shows as active. */
export const STYLES = ['strong', 'em', 'u', 'strike', 'p', 'h3', 'h4', 'h5', 'ul', 'ol'];

/** What the editor and sites write for the same. */
const SAME_STYLE: Record<string, string> = { b: 'strong', i: 'em', s: 'strike', del: 'strike' };
const EDITED_TAGS: Record<string, string> = { strong: 'B', em: 'I', u: 'U', strike: 'S' };

/** Lines that can become a heading. Others, such as items of a list, get one inside. */
const LINE = /^(p|div|h[1-6]|pre|address)$/;

/** Changes what is selected. */
export function runCommand(editor: AreaEditor, { name, parameters }: EditorCommand): void {
    if (parameters === 'block') {
        changeBlocks(editor, name);
    } else if (parameters === 'ul' || parameters === 'ol') {
        toggleList(editor, parameters);
    } else if (parameters) {
        editor.toggleStyle(EDITED_TAGS[parameters]);
    }
    // After a press on a key, the focus is on the toolbar.
    editor.focus();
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

    // What is selected is dropped when it is moved.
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
