/*
 * Adds four H5P activities and a page that embeds two of them. Each package is described once as
 * data; withPackage turns that description into the file the activity carries, and the page later
 * points at the same file by its address. The activity ids tie the two halves together, since the
 * page finds its frames through them.
 */
import { H5P_HIDDEN_PARTS } from '../../../src/core/site-protocol/h5p';
import { COURSES } from '../courses';
import { getModuleId } from '../../kit/activities';
import { contextId } from '../../kit/contexts';
import { type H5PActivity, h5pActivities } from '../activities/h5pactivity';
import { pages } from '../activities/page';
import { createPackage, type H5PPackage } from '../h5p-packages';

/**
 * The first answer is the right one, so the order of the arguments matters. The result names its
 * library, ready to be nested in other content; where Demo.Choice is itself the main library, only
 * the params are taken.
 */
const ask = (question: string, ...answers: string[]) => ({
    library: 'Demo.Choice 1.0',
    params: { question, answers: answers.map((text, index) => ({ text, correct: index === 0 })) },
});

/**
 * The picture's path must equal its key in files. Demo.Choice is listed because the nested
 * questions name it.
 */
const REEDS: H5PPackage = {
    title: 'Who lives in the reeds?',
    mainLibrary: 'Demo.Quiz',
    libraries: ['Demo.Look', 'Demo.Choice', 'Demo.Quiz'],
    files: { 'images/reeds & water.jpg': 'courses/wetlands.jpg' },
    content: {
        picture: { path: 'images/reeds & water.jpg', mime: 'image/jpeg', alt: 'A reedbed in the morning' },
        questions: [
            ask('Who <em>booms</em> at night?', 'The bittern', 'The coot', 'The “reed & sedge” warbler'),
            ask('Who hangs a nest between the stems?', 'The reed warbler', 'The moorhen'),
        ],
    },
};

const TIDE: H5PPackage = {
    title: 'A question about the tide',
    mainLibrary: 'Demo.Choice',
    libraries: ['Demo.Look', 'Demo.Choice'],
    content: ask('How many high tides has a day?', 'Two', 'One', 'Four').params,
    lookPatch: 2,
};

/**
 * The film's path has to lose "../12/" at the front and "#tmp" at the end before it equals the key
 * in files.
 */
const FILM: H5PPackage = {
    title: 'The water rises',
    mainLibrary: 'Demo.Film',
    libraries: ['Demo.Look', 'Demo.Film'],
    files: { 'videos/rising.webm': 'courses/water-rising.webm' },
    content: {
        // As the editor writes it.
        film: [{ path: '../12/videos/rising.webm#tmp', mime: 'video/webm' }],
        // Nobody has cleaned it.
        question:
            'What is <em>rising water</em> called?<img src="x" onerror="document.body.textContent = \'Taken over\'">',
        answer: 'flood',
    },
};

const STRAY: H5PPackage = {
    title: 'Ebb and flood',
    mainLibrary: 'Demo.Choice',
    libraries: ['Demo.Look', 'Demo.Choice'],
    content: ask('Where does the water go at ebb?', 'Out to sea', 'Up the river').params,
    hasStrayLibrary: true,
};

const withPackage = (activity: Omit<H5PActivity, 'files'>): H5PActivity => ({
    ...activity,
    files: [{ filearea: 'package', filename: 'content.h5p', content: createPackage(activity.content) }],
});

// The defaults are spread first, so an activity's own course wins: number 4 lands in the weather
// course, still in section 2.
h5pActivities.add(() =>
    [
        { id: 1, name: 'Who lives in the reeds?', content: REEDS, grade: 100 },
        { id: 2, name: 'A question about the tide', content: TIDE },
        { id: 3, name: 'The water rises', content: FILM },
        {
            id: 4,
            // A course with it can't be downloaded whole.
            course: COURSES.weather,
            name: 'Ebb and flood',
            content: STRAY,
            displayoptions: H5P_HIDDEN_PARTS.COPYRIGHT,
        },
    ].map(activity => withPackage({ course: COURSES.wetlands, section: 2, ...activity })),
);

/** In a text, the site plays it in a frame of its own. */
pages.add(({ url }) => {
    const embed = (id: number): string => {
        // The end of this address, item 0 and content.h5p, has to agree with the file that
        // withPackage adds.
        const file = `${url}/pluginfile.php/${contextId('module', getModuleId('h5pactivity', id))}/mod_h5pactivity/package/0/content.h5p`;

        // Encoding keeps the whole file address inside the one url parameter.
        return `<iframe class="h5p-iframe" src="${url}/h5p/embed.php?url=${encodeURIComponent(file)}&amp;copyright=1"></iframe>`;
    };

    return [
        {
            id: 30,
            course: COURSES.wetlands,
            section: 2,
            name: 'Try it out',
            content: `<p>First the tide:</p>${embed(2)}<p>And now the birds:</p>${embed(1)}<p>That was all.</p>`,
        },
    ];
});
