import Squire from 'squire-rte';
import { CoreLogger } from '@core/singletons/logger';
import { holdsLines, setActivePartsAside, toEditable, toFormHtml } from './editable-html';

/** Each undo step stores a copy of the text, so the number of steps is limited for long texts. */
const UNDO = { documentSizeThreshold: 100_000, undoLimit: 30 };

/** The keys that Squire may handle. Its other shortcuts would override the browser's own and keyboard navigation. */
const KEYS = /^(Backspace|Delete|Enter|ArrowLeft|ArrowRight|(Ctrl|Meta)-(z|y|Shift-[zZ]))$/;

/** The tags for the `beforeinput` types that the formatting menus of phones send. */
const STYLES_OF_INPUTS: Partial<Record<string, string>> = {
    formatBold: 'B',
    formatItalic: 'I',
    formatUnderline: 'U',
    formatStrikeThrough: 'S',
};

/**
 * Matches a zero-width space that separates words, as in Khmer, Thai and Burmese. Squire uses the same character as a
 * caret placeholder and removes every one, so `keepWordBreaks` swaps it for `KEPT_WORD_BREAK` during a change.
 */
const WORD_BREAK = /(?<=[^\u200B])\u200B(?=[^\u200B])/g;
const KEPT_WORD_BREAK = '\uE00B';

const logger = CoreLogger.getInstance('AreaEditor');

/** Makes an element editable, with the same paragraphs, lists, styles, pasting and undo in every browser. */
export class AreaEditor extends Squire {
    /**
     * Cleaned content that is about to be inserted. It stays a fragment, because parsing it again could change its
     * meaning.
     */
    private cleaned?: DocumentFragment;
    private keepsWordBreaks = false;

    constructor(area: HTMLElement) {
        super(area, {
            blockTag: 'P',
            addLinks: false,
            undo: UNDO,
            willCutCopy: toFormHtml,
            sanitizeToDOMFragment: (html, editor) => (editor as AreaEditor).prepareInsertion(html),
            didError: error => logger.error('Editing failed', error),
        });

        // Ignores the area's own attributes, such as its placeholder. Otherwise undoing all text would change the
        // placeholder, which would count as an edit and clear the redo history.
        this._mutation.disconnect();
        this._mutation = new MutationObserver(changes => {
            if (changes.some(({ type, target }) => type !== 'attributes' || target !== area)) {
                this._docWasChanged();
            }
        });
        this._mutation.observe(area, { childList: true, attributes: true, characterData: true, subtree: true });

        const writeSpace = this._keyHandlers[' ']!;
        for (const key in this._keyHandlers) {
            if (!KEYS.test(key)) {
                this.setKeyHandler(key, null);
            }
        }
        // Squire's own handler for the space key always turns "1. " into a list.
        this.setKeyHandler(' ', (editor, event, range) => {
            if (range.collapsed) {
                editor.saveUndoState(range);
                editor.setSelection(range);
            } else {
                writeSpace(editor, event, range);
            }
        });
        // Squire unwraps most elements that it doesn't know, but would insert frames as they are.
        this.addEventListener('willPaste', event => setActivePartsAside((event as CustomEvent).detail.fragment));
        // Phone keyboards report no keys, only the start of a composed word. Records an undo step without a range,
        // because Squire would otherwise insert selection markers into the element that is being composed.
        this.addEventListener('compositionstart', () => this._recordUndoState(null as unknown as Range));
    }

    /** Sets the text without losing any markup. Squire's own method drops the elements that it doesn't know. */
    override setHTML(html: string): this {
        const root = this._root;
        const range = document.createRange();

        this.modifyDocument(() => {
            root.replaceChildren(toEditable(html));
            if (!root.firstElementChild) {
                root.replaceChildren(this.createDefaultBlock());
            }
            this._docWasChanged();
            this._undoIndex = -1;
            this._undoStack = [];
            this._undoStackLength = 0;
            this._isInUndoState = false;
            range.setStart(root.firstElementChild!, 0);
            this.saveUndoState(range);
            this._docWasChanged();
        });

        return this.setSelection(range) as this;
    }

    /** Inserts content that has already been cleaned at the caret. */
    insertContent(content: DocumentFragment): void {
        this.cleaned = content;
        this.insertHTML('', true);
    }

    /** Whether the user is dragging a part of the text. */
    isDragging(): boolean {
        return !!this._dragRange;
    }

    moveCursorToPoint(x: number, y: number): void {
        const position = document.caretPositionFromPoint?.(x, y);
        if (position && this._root.contains(position.offsetNode)) {
            const range = document.createRange();
            range.setStart(position.offsetNode, position.offset);
            this.setSelection(range);
        }
    }

    /** @param tag The style's tag name in upper case. */
    toggleStyle(tag: string): void {
        if (this.hasFormat(tag)) {
            this.changeFormat(null, { tag });
        } else {
            this.changeFormat({ tag });
        }
        this.normalizeTrailingSpace();
    }

    override undo(): this {
        super.undo();
        if (getSelection()?.anchorNode === this._root) {
            // Undo steps that were recorded for composed words have no caret position.
            this.moveCursorToEnd();
        }

        return this;
    }

    override insertHTML(html: string, isPaste?: boolean): this {
        super.insertHTML(html, isPaste);
        // Squire leaves a line break after the last inserted word.
        const { startContainer } = this.getSelection();
        const next = startContainer.nextSibling;
        if (
            startContainer instanceof Text &&
            startContainer.data &&
            next instanceof HTMLBRElement &&
            !next.nextSibling
        ) {
            next.remove();
        }

        return this;
    }

    override splitBlock(lineBreakOnly: boolean, range?: Range): this {
        return this.keepWordBreaks(() => super.splitBlock(lineBreakOnly, range) as this);
    }

    override changeFormat(...change: Parameters<Squire['changeFormat']>): this {
        return this.keepWordBreaks(() => super.changeFormat(...change) as this);
    }

    /**
     * Changes the selected blocks, with their container as a temporary root. With the real root, Squire would split the
     * tables and other containers around them.
     */
    override modifyBlocks(modify: (lines: DocumentFragment) => Node, range = this.getSelection()): this {
        const root = this._root;
        const holder = findBlockContainer(range.commonAncestorContainer, root);
        // Squire adds a blank line to a root that becomes empty, even though the changed blocks are inserted right
        // afterwards. This temporary block keeps the root from becoming empty.
        const filling = this.createDefaultBlock();
        filling.className = 'filling';

        this.saveUndoState(range);
        holder.append(filling);
        this._root = holder;
        try {
            return super.modifyBlocks(modify, range) as this;
        } finally {
            this._root = root;
            filling.remove();
        }
    }

    override _removeZWS(): void {
        this.keepWordBreaks(() => super._removeZWS());
    }

    override _beforeInput(event: InputEvent): void {
        const { inputType } = event;
        const style = STYLES_OF_INPUTS[inputType];

        if (style) {
            event.preventDefault();
            this.toggleStyle(style);
        } else if (inputType === 'deleteContentBackward' && event.cancelable && !event.isComposing) {
            // Phone keyboards report no Backspace key, and each browser would join two lines differently.
            this._keyHandlers['Backspace']?.(this, event as unknown as KeyboardEvent, this.getSelection());
        } else {
            super._beforeInput(event);
        }
    }

    /**
     * Turns a non-breaking space before the caret into a normal space. Browsers insert the former at the end of a line,
     * and don't convert it when the next words are typed in another element.
     */
    private normalizeTrailingSpace(): void {
        const { collapsed, startContainer } = this.getSelection();
        const walker = document.createTreeWalker(this._root, NodeFilter.SHOW_TEXT);
        walker.currentNode = startContainer;
        const text = walker.previousNode() as Text | null;

        if (collapsed && text && /\S\u00A0$/.test(text.data)) {
            text.replaceData(text.length - 1, 1, ' ');
        }
    }

    /**
     * Returns the content to insert, with its first block unwrapped so that its text continues the caret's line. Squire
     * would otherwise replace an empty line with that block.
     */
    private prepareInsertion(html: string): DocumentFragment {
        const content = this.cleaned ?? toEditable(html);
        this.cleaned = undefined;

        const line = [...content.childNodes].find(node => !(node instanceof Text) || node.data.trim());
        // In a list item or a table cell, an inserted paragraph or heading would break out of the list or replace the
        // cell.
        const names = ['li', 'td', 'th'].some(tag => this.hasFormat(tag)) ? /^(div|p|h[1-6])$/ : /^div$/;
        if (
            line instanceof Element &&
            names.test(line.localName) &&
            !line.matches('[class], [dir], [style]') &&
            !holdsLines(line)
        ) {
            line.previousSibling?.remove();
            line.replaceWith(...line.childNodes);
        }

        return content;
    }

    private keepWordBreaks<T>(change: () => T): T {
        if (this.keepsWordBreaks || !this._root.textContent.includes('\u200B')) {
            return change();
        }

        this.keepsWordBreaks = true;
        replaceCharacters(this._root, WORD_BREAK, KEPT_WORD_BREAK);
        try {
            return change();
        } finally {
            replaceCharacters(this._root, new RegExp(KEPT_WORD_BREAK, 'g'), '\u200B');
            this.keepsWordBreaks = false;
        }
    }
}

/**
 * Finds the nearest element that contains blocks. Lists are skipped, because a change may move an item out of its list.
 */
function findBlockContainer(node: Node, root: HTMLElement): HTMLElement {
    let holder = node instanceof HTMLElement ? node : node.parentElement!;
    while (holder !== root && (/^[ou]l$/.test(holder.localName) || holder.localName === 'li' || !holdsLines(holder))) {
        holder = holder.parentElement!;
    }

    return holder;
}

/** Replaces the characters one at a time, which preserves the selection. */
function replaceCharacters(root: Node, letter: RegExp, replacement: string): void {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
        const text = walker.currentNode as Text;
        for (const { index } of text.data.matchAll(letter)) {
            text.replaceData(index, 1, replacement);
        }
    }
}
