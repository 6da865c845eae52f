/** What a text of the site is written in. */
export enum CoreTextFormat {
    FORMAT_HTML = 1,
}

/** What the app writes texts in. */
export const defaultTextFormat = CoreTextFormat.FORMAT_HTML;
