import type { GeneratedFiles } from '../generate';
import { drawTile } from '../tiles';

/** What people do in an activity gives it its colour. */
const COLOURS = {
    assessment: '#b5285f',
    collaboration: '#b45309',
    communication: '#2e7d32',
    content: '#0b7285',
    other: '#4a5568',
};

const ICONS: Record<string, [symbol: string, purpose: keyof typeof COLOURS]> = {
    assign: ['file-arrow-up', 'assessment'],
    bigbluebuttonbn: ['video', 'communication'],
    book: ['book-open', 'content'],
    chat: ['comment-dots', 'communication'],
    choice: ['code-branch', 'communication'],
    data: ['database', 'collaboration'],
    'external-tool': ['puzzle-piece', 'other'],
    feedback: ['bullhorn', 'communication'],
    folder: ['folder', 'content'],
    forum: ['comments', 'collaboration'],
    glossary: ['book-bookmark', 'collaboration'],
    h5pactivity: ['cubes', 'content'],
    imscp: ['boxes-stacked', 'content'],
    label: ['tag', 'content'],
    lesson: ['diagram-project', 'assessment'],
    lti: ['puzzle-piece', 'content'],
    page: ['file-lines', 'content'],
    quiz: ['list-check', 'assessment'],
    resource: ['file', 'content'],
    scorm: ['box-open', 'assessment'],
    survey: ['chart-simple', 'communication'],
    url: ['link', 'content'],
    wiki: ['share-nodes', 'collaboration'],
    workshop: ['people-group', 'assessment'],
};

/** Draws the icons of activity types, for newer and older sites. */
export default function generateModuleIcons(): GeneratedFiles {
    return Object.fromEntries(
        Object.entries(ICONS).flatMap(([name, [symbol, purpose]]) =>
            ['mod', 'mod_legacy'].map(folder => [
                `assets/img/${folder}/${name}.svg`,
                drawTile(symbol, COLOURS[purpose]),
            ]),
        ),
    );
}
