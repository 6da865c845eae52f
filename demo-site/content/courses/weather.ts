/*
 * Fills the weather course with a section for each week, a news forum in section 0 and one page
 * per week. WEEKS drives both the sections and the pages, so a new entry there brings its section
 * and its page together. They meet by position alone: the entry at index 0 belongs to section 1,
 * because General takes 0.
 */
import { forums } from '../activities/forum';
import { pages } from '../activities/page';
import { COURSES, courses, defineSections } from '../courses';

/** One section a week, named by its dates. */
const course = COURSES.weather;

/** A site marks the maths in its texts for the page to draw. */
const maths = (tex: string): string =>
    `<span class="filter_mathjaxloader_equation"><span class="nolink">${tex}</span></span>`;

const WEEKS = [
    ['Clouds, and what they are up to', 'High and thin means wait. Low and grey means take a coat.'],
    [
        'Air has weight',
        `About ten tonnes of it rest on you. You are used to it.
Pressure is weight on a surface, ${maths('\\(p = \\frac{F}{A}\\)')}, and it fades with height:
${maths('$$p(h) = p_0 \\, e^{-\\frac{M g h}{R T}}$$')}
On a hill of 1000 metres, ${maths('\\(\\approx 11\\,\\%\\)')} of the air is already below you.`,
    ],
    ['Where the wind comes from', 'From where there is too much air, to where there is too little.'],
    ['Rain, snow and hail', 'All three begin as the same small drop.'],
    ['Fronts', 'Two kinds of air meet and neither wants to mix.'],
    ['Storms', 'Count the seconds after the flash and divide by three: that many kilometres.'],
    ['Seasons', 'It is the tilt, not the distance.'],
    ['The oceans’ long memory', 'Water warms slowly and forgets slowly.'],
    ['What the ice tells', 'Old snow holds old air.'],
    ['The long view', 'Weather is your mood. Climate is your character.'],
];

/**
 * Without "as const" the values widen to string, and toLocaleDateString refuses them as options.
 */
const DAY = { day: 'numeric', month: 'long' } as const;

defineSections(course, site => {
    const { startdate } = site.rows(courses).get(course);
    const day = (days: number): string => new Date((startdate + days * 86400) * 1000).toLocaleDateString('en-GB', DAY);

    // Index 1 covers days 7 to 13 after the start date.
    return [{ name: 'General' }, ...WEEKS.map((_, week) => ({ name: `${day(week * 7)} - ${day(week * 7 + 6)}` }))];
});

forums.add(() => [{ id: 11, course, section: 0, name: 'Announcements', type: 'news' }]);

// Ten weeks give ids 11 to 20, clear of the wetland pages. Each line of a text becomes a
// paragraph, so a formula must stay on one line.
pages.add(() =>
    WEEKS.map(([name, text], index) => ({
        id: 11 + index,
        course,
        section: index + 1,
        name,
        content: text.replace(/^.*$/gm, '<p>$&</p>'),
        completion: index % 2 ? ('manual' as const) : { view: true as const },
    })),
);
