/*
 * Builds H5P packages in memory, as zip files. `listFiles` turns a description into a map from
 * paths to bytes: first the package's own description and content, then the files of its
 * libraries; `createPackage` zips that map. Libraries come from two places: the known ones combine
 * the table here with source files under `assets/h5p`, while further ones are made up entirely in
 * code.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createZip } from '../kit/zip';

const ASSETS = join(import.meta.dirname, 'assets');

/** A content with all libraries that it needs, as the site's editor makes it. */
export interface H5PPackage {
    title: string;
    mainLibrary: string;
    /**
     * Has to name each library in use, the shared Demo.Look too: `needs` becomes a reference in
     * library.json but adds no files.
     */
    libraries: LibraryName[];
    content: object;

    /** Of the content: paths under `content/assets`, by their names in it. */
    files?: Record<string, string>;

    /** A newer patch of the library that all share. */
    lookPatch?: number;

    /** How many libraries it has beside those. Large contents have dozens. */
    furtherLibraries?: number;

    /** Whether one of its libraries has a name that leads out of the folder. */
    hasStrayLibrary?: boolean;
}

const question = [
    { name: 'question', type: 'text', tags: ['em', 'strong'] },
    {
        name: 'answers',
        type: 'list',
        field: {
            type: 'group',
            fields: [
                { name: 'text', type: 'text', tags: ['em', 'strong'] },
                { name: 'correct', type: 'boolean' },
            ],
        },
    },
];

/** What stands in the "library.json" of each, and in its "semantics.json". */
const LIBRARIES = {
    'Demo.Look': { preloadedJs: ['look.js'], preloadedCss: ['look.css'], needs: [], semantics: [] },
    'Demo.Choice': { preloadedJs: ['choice.js'], preloadedCss: [], needs: ['Demo.Look'], semantics: question },
    'Demo.Quiz': {
        preloadedJs: ['quiz.js'],
        preloadedCss: [],
        needs: ['Demo.Look'],
        semantics: [
            { name: 'picture', type: 'image', extraAttributes: ['alt'] },
            {
                name: 'questions',
                type: 'list',
                field: { name: 'question', type: 'library', options: ['Demo.Choice 1.0'] },
            },
        ],
    },
    'Demo.Film': {
        preloadedJs: ['film.js'],
        preloadedCss: [],
        needs: ['Demo.Look'],
        semantics: [
            { name: 'film', type: 'video' },
            { name: 'question', type: 'text', tags: ['em', 'strong'] },
            { name: 'answer', type: 'text' },
        ],
    },
};

/**
 * A new entry above also needs a folder in `assets/h5p`, named after it with "-1.0" at the end,
 * because `listLibrary` reads its files from there.
 */
type LibraryName = keyof typeof LIBRARIES;

/**
 * Each reference is to version 1.0. The folder names have "-1.0" written out, so the two must
 * change together.
 */
const reference = (machineName: string) => ({ machineName, majorVersion: 1, minorVersion: 0 });
const toJson = (value: object): Buffer => Buffer.from(JSON.stringify(value));

/** All files of a package, by their paths in it. */
export function listFiles({
    title,
    mainLibrary,
    libraries,
    content,
    files = {},
    lookPatch = 1,
    furtherLibraries = 0,
    hasStrayLibrary,
}: H5PPackage) {
    // With 2, these are Demo.Part1 and Demo.Part2. They become dependencies of Demo.Look and
    // aren't named in h5p.json. Without Demo.Look in `libraries`, their files would be in the
    // package but nothing would refer to them.
    const further = Array.from({ length: furtherLibraries }, (_, index) => `Demo.Part${index + 1}`);

    return Object.fromEntries<Buffer>([
        [
            'h5p.json',
            toJson({
                title,
                language: 'en',
                mainLibrary,
                embedTypes: ['div'],
                license: 'CC BY',
                preloadedDependencies: libraries.map(reference),
            }),
        ],
        ['content/content.json', toJson(content)],
        ...Object.entries(files).map(([name, path]): [string, Buffer] => [
            `content/${name}`,
            readFileSync(join(ASSETS, path)),
        ]),
        ...libraries.flatMap(name =>
            name === 'Demo.Look' ? listLibrary(name, lookPatch, further) : listLibrary(name, 1),
        ),
        ...further.flatMap(listFurtherLibrary),
        ...(hasStrayLibrary
            ? [['Demo.Stray-1.0/library.json', toJson(reference('../../contents/Demo.Stray'))] as [string, Buffer]]
            : []),
    ]);
}

export const createPackage = (content: H5PPackage): Buffer => createZip(listFiles(content));

function listLibrary(name: LibraryName, patchVersion: number, further: string[] = []): [string, Buffer][] {
    const { preloadedJs, preloadedCss, needs, semantics } = LIBRARIES[name];
    const folder = `${name}-1.0`;
    const toPaths = (paths: string[]) => paths.map(path => ({ path }));
    const source = join(ASSETS, 'h5p', folder);

    // The files of the folder come last, and `listFiles` keeps the later of two entries with the
    // same path, so a library.json in the folder would replace the one made here. They are read as
    // text, to put the patch version in place of the first `version: '1'`; a picture or a font
    // would be damaged by that. With patch 1 the text stays as it is.
    return [
        [
            `${folder}/library.json`,
            toJson({
                ...reference(name),
                title: name,
                patchVersion,
                runnable: 1,
                fullscreen: Number(name === 'Demo.Film'),
                preloadedJs: toPaths(preloadedJs),
                preloadedCss: toPaths(preloadedCss),
                preloadedDependencies: [...needs, ...further].map(reference),
            }),
        ],
        [`${folder}/semantics.json`, toJson(semantics)],
        ...readdirSync(source).map((file): [string, Buffer] => [
            `${folder}/${file}`,
            Buffer.from(readFileSync(join(source, file), 'utf8').replace("version: '1'", `version: '${patchVersion}'`)),
        ]),
    ];
}

/** Has the size of a usual one. */
function listFurtherLibrary(name: string): [string, Buffer][] {
    const methods = Array.from(
        { length: 200 },
        (_, index) => `H5P['${name}'].do${index} = function (a, b) { return a + b; };`,
    );

    // In part.js the object is made before the methods are set on it, or the first of them would
    // fail. In the class name the dot becomes a dash, giving `.Demo-Part1`, because a dot would
    // begin a second class.
    return [
        [
            `${name}-1.0/library.json`,
            toJson({
                ...reference(name),
                title: name,
                patchVersion: 1,
                preloadedJs: [{ path: 'part.js' }],
                preloadedCss: [{ path: 'part.css' }],
            }),
        ],
        [`${name}-1.0/part.js`, Buffer.from(`H5P['${name}'] = {};\n${methods.join('\n')}`)],
        [`${name}-1.0/part.css`, Buffer.from(`.${name.replace('.', '-')} { display: block; }`)],
    ];
}
