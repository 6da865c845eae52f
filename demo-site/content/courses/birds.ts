/*
 * Generates a long course from a few word lists instead of writing it out. Places and seasons
 * combine to habitats, each habitat becomes a section, and its entries are split by position into
 * labels, links and pages, which are added to the tables of their kinds.
 */
import { type Activity } from '../../kit/activities';
import { labels } from '../activities/label';
import { pages } from '../activities/page';
import { urls } from '../activities/url';
import { COURSES, defineSections } from '../courses';

/** A very long course: 500 activities in 40 sections. */
const course = COURSES.birds;

const PLACES = [
    'Garden',
    'Park',
    'Riverbank',
    'Reedbed',
    'Saltmarsh',
    'Cliff',
    'Moor',
    'Old forest',
    'Farmland',
    'City roof',
];
const SEASONS = ['in spring', 'in summer', 'in autumn', 'in winter'];
const KINDS = [
    'warbler',
    'finch',
    'tit',
    'wagtail',
    'thrush',
    'bunting',
    'plover',
    'owl',
    'duck',
    'pipit',
    'lark',
    'gull',
];
const LOOKS = [
    'Lesser',
    'Greater',
    'Spotted',
    'Red-capped',
    'Grey',
    'Golden',
    'Marsh',
    'Long-tailed',
    'Striped',
    'Pied',
];

/**
 * The season is the outer loop, so the first ten sections are all in spring.
 */
const HABITATS = SEASONS.flatMap(season => PLACES.map(place => `${place} ${season}`));

/** Twelve entries each, and a thirteenth in the first twenty. */
const ENTRIES = HABITATS.flatMap((habitat, index) =>
    Array.from({ length: index < 20 ? 13 : 12 }, (_, position) => ({ habitat, section: index + 1, position })),
).map((entry, index) => ({
    ...entry,
    id: 100 + index,
    name: `${LOOKS[(index * 7) % LOOKS.length]} ${KINDS[index % KINDS.length]}`,
}));

/**
 * With the next test this splits the 500 entries without overlap: 40 labels, 40 links and 420
 * pages.
 */
const isLabel = ({ position }: { position: number }): boolean => position === 0;
const isLink = ({ position }: { position: number }): boolean => position === 11;

/**
 * Ids run from 100 to 599 across all three kinds. Names repeat after 60 entries, so only the id
 * tells entries apart.
 */
const base = ({ id, section, position, name }: (typeof ENTRIES)[number]): Activity => ({
    id,
    course,
    section,
    position,
    name,
});

// The general section takes number 0 and stays empty, which is why entries count their sections
// from 1.
defineSections(course, () => [{ name: 'General' }, ...HABITATS.map(name => ({ name }))]);

// The name is set after the spread, so the label shows the habitat, not the bird.
labels.add(() =>
    ENTRIES.filter(isLabel).map(entry => ({
        ...base(entry),
        name: entry.habitat,
        intro: `<p>What you may hear first: ${entry.name.toLowerCase()}s, before sunrise.</p>`,
    })),
);

urls.add(() =>
    ENTRIES.filter(isLink).map(entry => ({
        ...base(entry),
        name: `More about the ${entry.name.toLowerCase()}`,
        externalurl: `https://example.org/birds/${entry.id}`,
    })),
);

// Positions divisible by 3 are ticked off by hand, the others by viewing.
pages.add(() =>
    ENTRIES.filter(entry => !isLabel(entry) && !isLink(entry)).map(entry => ({
        ...base(entry),
        completion: entry.position % 3 ? { view: true as const } : ('manual' as const),
        content: `<p>The ${entry.name.toLowerCase()} likes this place ${entry.position % 2 ? 'best at dusk' : 'all day'}.</p>`,
    })),
);
