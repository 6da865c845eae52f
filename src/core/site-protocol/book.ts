/** What stands before the chapters in a book's table of contents. */
export enum BookNumbering {
    NONE = 0,
    NUMBERS = 1,
    BULLETS = 2,
    INDENTED = 3,
}

/** What leads from chapter to chapter beside the table of contents. */
export enum BookNavStyle {
    TOC_ONLY = 0,
    IMAGE = 1,
    TEXT = 2,
}
