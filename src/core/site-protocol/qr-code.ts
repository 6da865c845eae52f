/** What the QR codes of a site do: its "tool_mobile_qrcodetype". */
export const QR_CODE_TYPES = {
    DISABLED: 0,
    /** They hold the site's address. */
    URL: 1,
    /** They sign the user in. */
    LOGIN: 2,
} as const;
