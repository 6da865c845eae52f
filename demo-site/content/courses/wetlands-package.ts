/*
 * Adds a content package to the wetlands course: a nested table of contents, and the files its
 * entries open. The two lists are kept apart and meet only through the paths, so a renamed file
 * needs its href changed as well.
 */
import { packages } from '../activities/imscp';
import { COURSES } from '../courses';

// An href is encoded and a filename is not: "knots/cleat%20hitch.html" opens "cleat hitch.html" in
// /knots/. "When it slips" is a place within the bowline page, so it needs no file. "Knots" has no
// href and only groups its subitems.
packages.add(() => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 4,
        position: 6,
        name: 'Two knots and a boat',
        intro: '<p>For those who come by boat. Bring a piece of string.</p>',
        completion: { view: true },
        items: [
            { title: 'Two knots and a boat', href: 'index.html' },
            {
                title: 'Knots',
                subitems: [
                    {
                        title: 'Bowline',
                        href: 'knots/bowline.html',
                        subitems: [{ title: 'When it slips', href: 'knots/bowline.html#slips' }],
                    },
                    { title: 'Cleat hitch', href: 'knots/cleat%20hitch.html' },
                ],
            },
            { title: 'Before you cast off', href: 'check.html' },
        ],
        files: [
            { filename: 'imsmanifest.xml', content: Buffer.from('<manifest />') },
            { filename: 'index.html', content: 'knots/index.html' },
            { filename: 'check.html', content: 'knots/check.html' },
            { filepath: '/knots/', filename: 'bowline.html', content: 'knots/knots/bowline.html' },
            { filepath: '/knots/', filename: 'cleat hitch.html', content: 'knots/knots/cleat-hitch.html' },
            { filepath: '/style/', filename: 'knots.css', content: 'knots/style/knots.css' },
            { filepath: '/style/', filename: 'bowline.svg', content: 'knots/style/bowline.svg' },
        ],
    },
]);
