import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createZip } from '../kit/zip';

const ASSETS = join(import.meta.dirname, 'assets');

/** A content with all libraries that it needs, as the site's editor makes it. */
export interface H5PPackage {
    title: string;
    mainLibrary: string;
    libraries: LibraryName[];
    content: object;

    /** Of the content: paths under `content/assets`, by their names in it. */
    files?: Record<string, string>;

    /** A newer patch of the library that all share. */
    lookPatch?: number;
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
};

type LibraryName = keyof typeof LIBRARIES;

const reference = (machineName: string) => ({ machineName, majorVersion: 1, minorVersion: 0 });
const toJson = (value: object): Buffer => Buffer.from(JSON.stringify(value));

/** All files of a package, by their paths in it. */
export function listFiles({ title, mainLibrary, libraries, content, files = {}, lookPatch = 1 }: H5PPackage) {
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
        ...libraries.flatMap(name => listLibrary(name, name === 'Demo.Look' ? lookPatch : 1)),
    ]);
}

export const createPackage = (content: H5PPackage): Buffer => createZip(listFiles(content));

function listLibrary(name: LibraryName, patchVersion: number): [string, Buffer][] {
    const { preloadedJs, preloadedCss, needs, semantics } = LIBRARIES[name];
    const folder = `${name}-1.0`;
    const toPaths = (paths: string[]) => paths.map(path => ({ path }));
    const source = join(ASSETS, 'h5p', folder);

    return [
        [
            `${folder}/library.json`,
            toJson({
                ...reference(name),
                title: name,
                patchVersion,
                runnable: 1,
                preloadedJs: toPaths(preloadedJs),
                preloadedCss: toPaths(preloadedCss),
                preloadedDependencies: needs.map(reference),
            }),
        ],
        [`${folder}/semantics.json`, toJson(semantics)],
        ...readdirSync(source).map((file): [string, Buffer] => [
            `${folder}/${file}`,
            Buffer.from(readFileSync(join(source, file), 'utf8').replace("version: '1'", `version: '${patchVersion}'`)),
        ]),
    ];
}
