/** How many times their usual size texts have, by the browser's settings or otherwise. */
export function getTextSize(): number {
    return parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
}
