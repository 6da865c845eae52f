import type { GeneratedFiles } from '../generate';
import { drawTile } from '../tiles';

/** The symbol and the colour of each kind of file. */
const ICONS: Record<string, [symbol: string, colour: string]> = {
    archive: ['box-archive', '#795548'],
    audio: ['music', '#ad1457'],
    code: ['code', '#455a64'],
    document: ['file-lines', '#1565c0'],
    folder: ['folder', '#a85b00'],
    html: ['globe', '#00796b'],
    image: ['image', '#00788a'],
    pdf: ['file-pdf', '#c62828'],
    presentation: ['chalkboard-user', '#c2410c'],
    spreadsheet: ['table-cells', '#2e7d32'],
    text: ['align-left', '#546e7a'],
    unknown: ['file', '#616161'],
    video: ['film', '#6a1b9a'],
};

/** Draws the icons of files. */
export default function generateFileIcons(): GeneratedFiles {
    return Object.fromEntries(
        Object.entries(ICONS).map(([name, icon]) => [`assets/img/files/${name}.svg`, drawTile(...icon)]),
    );
}
