import Squire from 'squire-rte';
import { CoreLogger } from '@core/singletons/logger';
import { holdsLines, setActivePartsAside, toEditable, toFormHtml } from './editable-html';

/** Of each state that can be brought back, a copy of the text is kept. Of long texts, fewer. */
const UNDO = { documentSizeThreshold: 100_000, undoLimit: 30 };

/** The keys that the library may treat. Its others belong to the browser and to people who go from field to field. */
const KEYS = /^(Backspace|Delete|Enter|ArrowLeft|ArrowRight|(Ctrl|Meta)-(z|y|Shift-[zZ]))$/;

/** What the menus of phones ask for. */
const STYLES_OF_INPUTS: Partial<Record<string, string>> = {
    formatBold: 'B',
    formatItalic: 'I',
    formatUnderline: 'U',
    formatStrikeThrough: 'S',
};

/** The library marks places with it, and removes it wherever it stands. Khmer, Thai and Burmese part words with it. */
const WORD_BREAK = /(?<=[^\u200B])\u200B(?=[^\u200B])/g;
const KEPT_WORD_BREAK = '\uE00B';

const logger = CoreLogger.getInstance('AreaEditor');

/** Writes in an element, in the same way in every browser: lines, lists, styles, what is pasted, and the way back. */
export class AreaEditor extends Squire {
    /** What is about to be inserted. It isn't parsed again, because that could change its meaning. */
    private cleaned?: DocumentFragment;
    private keepsWordBreaks = false;

    constructor(area: HTMLElement) {
        super(area, {
            blockTag: 'P',
            addLinks: false,
            undo: UNDO,
            willCutCopy: toFormHtml,
            sanitizeToDOMFragment: (html, editor) => (editor as AreaEditor).takeInserted(html),
            didError: error => logger.error('Editing failed', error),
        });

        // The area's own attributes, such as its placeholder, are no part of the text. Who undoes all of it could bring nothing back.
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
        // The library's own way makes a list of "1. ", asked or not.
        this.setKeyHandler(' ', (editor, event, range) => {
            if (range.collapsed) {
                editor.saveUndoState(range);
                editor.setSelection(range);
            } else {
                writeSpace(editor, event, range);
            }
        });
        // The library unwraps most elements that it doesn't know, but would insert frames as they are.
        this.addEventListener('willPaste', event => setActivePartsAside((event as CustomEvent).detail.fragment));
        // Keyboards of phones tell no keys, only that a word begins. Its element must not change then.
        this.addEventListener('compositionstart', () => this._recordUndoState(null as unknown as Range));
    }

    /** Takes the text as it is. The library's own way drops what it doesn't know. */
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

    /** Writes elements that were cleaned. */
    insertContent(content: DocumentFragment): void {
        this.cleaned = content;
        this.insertHTML('', true);
    }

    /** Whether a part of the text is being moved. */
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

    /** @param tag In capitals. */
    toggleStyle(tag: string): void {
        if (this.hasFormat(tag)) {
            this.changeFormat(null, { tag });
        } else {
            this.changeFormat({ tag });
        }
        this.releaseSpace();
    }

    override undo(): this {
        super.undo();
        if (getSelection()?.anchorNode === this._root) {
            // States of composed words don't know the caret's place.
            this.moveCursorToEnd();
        }

        return this;
    }

    override insertHTML(html: string, isPaste?: boolean): this {
        super.insertHTML(html, isPaste);
        // It leaves a line break behind the last word.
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

    /** Changes whole lines. What is around them stays whole: the library would take tables and boxes apart for it. */
    override modifyBlocks(modify: (lines: DocumentFragment) => Node, range = this.getSelection()): this {
        const root = this._root;
        const holder = findHolder(range.commonAncestorContainer, root);
        // It fills what it has emptied, though new lines follow at once.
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
            // Where the keyboard tells no keys, browsers join two lines in ways of their own.
            this._keyHandlers['Backspace']?.(this, event as unknown as KeyboardEvent, this.getSelection());
        } else {
            super._beforeInput(event);
        }
    }

    /** Browsers write a space at the end of a line as one that holds words together. More words follow now. */
    private releaseSpace(): void {
        const { collapsed, startContainer } = this.getSelection();
        const walker = document.createTreeWalker(this._root, NodeFilter.SHOW_TEXT);
        walker.currentNode = startContainer;
        const text = walker.previousNode() as Text | null;

        if (collapsed && text && /\S\u00A0$/.test(text.data)) {
            text.replaceData(text.length - 1, 1, ' ');
        }
    }

    /** Its first words go on in the line of the caret. The library would put a line of their own in the place of an empty one. */
    private takeInserted(html: string): DocumentFragment {
        const content = this.cleaned ?? toEditable(html);
        this.cleaned = undefined;

        const line = [...content.childNodes].find(node => !(node instanceof Text) || node.data.trim());
        // A paragraph or a heading would leave a list, and take the cell of a table with it.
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
        replaceLetters(this._root, WORD_BREAK, KEPT_WORD_BREAK);
        try {
            return change();
        } finally {
            replaceLetters(this._root, new RegExp(KEPT_WORD_BREAK, 'g'), '\u200B');
            this.keepsWordBreaks = false;
        }
    }
}

/** The nearest element that holds lines, lists aside: an item may leave its list. */
function findHolder(node: Node, root: HTMLElement): HTMLElement {
    let holder = node instanceof HTMLElement ? node : node.parentElement!;
    while (holder !== root && (/^[ou]l$/.test(holder.localName) || holder.localName === 'li' || !holdsLines(holder))) {
        holder = holder.parentElement!;
    }

    return holder;
}

/** One by one, so that the selection stays. */
function replaceLetters(root: Node, letter: RegExp, replacement: string): void {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
        const text = walker.currentNode as Text;
        for (const { index } of text.data.matchAll(letter)) {
            text.replaceData(index, 1, replacement);
        }
    }
}
