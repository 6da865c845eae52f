/*
 * Defines the accounts of the site and the ids by which other content refers to some of them.
 * Every row passes through person, which supplies defaults and lets the row override them. The
 * named accounts are written out one by one, while the large audience is generated from its ids by
 * getListener, which combines two lists of names.
 */
import { MESSAGE_PRIVACY, MESSAGE_PRIVACY_PREFERENCE } from '../../src/core/site-protocol/messages';
import { daysAgo, hoursAgo, minutesAgo } from '../kit/clock';
import { defineTable } from '../kit/table';

export interface User {
    id: number;
    username: string;
    password: string;
    firstname: string;
    lastname: string;
    email: string;
    city: string;
    country: string;
    description: string;
    /**
     * Separated by commas. An entry can hold markup and entities, as the student's do.
     */
    interests: string;
    department: string;
    lang: string;
    timezone: string;
    /**
     * Account 15 sets both this and lastaccess to 0. Overriding just one would leave the other at
     * its default in the past.
     */
    firstaccess: number;
    lastaccess: number;
    isAdmin: boolean;
    /** The address of the account is confirmed. */
    confirmed: boolean;
    suspended: boolean;
    policyagreed: boolean;
    forcePasswordChange: boolean;
    /**
     * Values are strings, so a numeric choice has to go through String, as it does for account 13.
     */
    preferences: Record<string, string>;
    /** Wants to hear nothing from the site. */
    emailstop?: boolean;
}

/** The accounts that the start prints. The app's configuration offers them by their names. */
export const STUDENT_ID = 2;
export const TEACHER_ID = 3;

/** The two hundred people who come to the evening lectures. */
export const AUDIENCE_IDS = Array.from({ length: 200 }, (_, index) => 101 + index);

/**
 * The callback must not run before the whole module has been evaluated: getListener reads
 * FIRST_NAMES and LAST_NAMES, and a const throws a ReferenceError when it is used before its
 * declaration. The ids written by hand end at 24 and the audience takes 101 to 300, so a new
 * account needs a number that neither uses.
 */
export const users = defineTable<User>('user', () => [
    person(1, 'admin', 'Ingrid', 'Solberg', 'Oslo', 'NO', { password: 'keeper', isAdmin: true }),
    person(STUDENT_ID, 'student', 'Maya', 'Okafor', 'Leeds', 'GB', {
        password: 'learn',
        description: '<p>Second year. I like birds, bad puns and long train rides.</p>',
        interests: 'birds, <b>climate</b>, sun &amp; rain',
        lastaccess: minutesAgo(3),
    }),
    person(TEACHER_ID, 'teacher', 'Daniel', 'Lindqvist', 'Gothenburg', 'SE', {
        password: 'teach',
        description: '<p>I teach biology and field methods. Office hours: Tuesdays, 14:00 to 16:00.</p>',
        interests: 'ecology, wetlands, chess',
        department: 'Life sciences',
        lastaccess: minutesAgo(20),
    }),
    person(4, 'priya', 'Priya', 'Raman', 'Chennai', 'IN', { department: 'Languages', lastaccess: hoursAgo(2) }),
    person(5, 'tomas', 'Tomás', 'Herrera', 'Valencia', 'ES', { lastaccess: hoursAgo(5) }),
    // Her days begin when those of the site are far from over.
    person(6, 'aiko', 'Aiko', 'Tanaka', 'Kobe', 'JP', { timezone: 'Asia/Tokyo', lastaccess: minutesAgo(1) }),
    person(7, 'liam', 'Liam', 'O’Connor', 'Cork', 'IE', { lastaccess: daysAgo(1) }),
    person(8, 'fatima', 'Fatima', 'Zahra Benali', 'Rabat', 'MA', { lastaccess: daysAgo(2) }),
    person(9, 'jonas', 'Jonas', 'Weber', 'Leipzig', 'DE', { lang: 'de', lastaccess: hoursAgo(9) }),
    person(10, 'chloe', 'Chloé', 'Martin', 'Lyon', 'FR', { lastaccess: daysAgo(3) }),
    person(11, 'kwame', 'Kwame', 'Mensah', 'Accra', 'GH', { lastaccess: hoursAgo(1) }),
    person(12, 'sofia', 'Sofia', 'Rossi', 'Bologna', 'IT', { lastaccess: daysAgo(6) }),
    // Takes messages of his contacts only.
    person(13, 'noah', 'Noah', 'Bergström', 'Uppsala', 'SE', {
        lastaccess: daysAgo(12),
        preferences: { [MESSAGE_PRIVACY_PREFERENCE]: String(MESSAGE_PRIVACY.ONLYCONTACTS) },
    }),
    person(14, 'leila', 'Leila', 'Haddad', 'Beirut', 'LB', { lastaccess: hoursAgo(30) }),
    person(15, 'mateusz', 'Mateusz', 'Kowalczyk', 'Kraków', 'PL', { lastaccess: 0, firstaccess: 0 }),
    // Accounts that the site lets in only after something else, or not at all.
    person(21, 'newcomer', 'Ruth', 'Abel', 'York', 'GB', { password: 'learn', forcePasswordChange: true }),
    person(22, 'unconfirmed', 'Otto', 'Brandt', 'Kiel', 'DE', { password: 'learn', confirmed: false }),
    person(23, 'suspended', 'Vera', 'Novak', 'Brno', 'CZ', { password: 'learn', suspended: true }),
    person(24, 'undecided', 'Hugo', 'Lam', 'Macau', 'MO', { password: 'learn', policyagreed: false }),
    ...AUDIENCE_IDS.map(getListener),
]);

/**
 * 18 first names and 12 last names give 216 pairs, enough for 200 listeners. With 11 last names
 * there would be only 198, and the last two listeners would repeat earlier names. The lists are
 * split at commas, so a name can't contain one.
 */
const FIRST_NAMES = 'Ada,Bruno,Carla,Dmitri,Elif,Farid,Greta,Hiro,Inês,Jamal,Kaja,Luca,Mina,Nils,Olga,Pedro,Rosa,Sami';
const LAST_NAMES = 'Adler,Baptiste,Costa,Dahl,Eriksen,Ferreira,Grant,Hughes,Ivanova,Jensen,Khan,Lund';

/** Combinations of a few names, each only once. */
function getListener(id: number, index: number): User {
    const firstNames = FIRST_NAMES.split(',');
    const lastNames = LAST_NAMES.split(',');
    const place = index % firstNames.length;

    // Each full round through the first names moves the last names on by one, so a first name
    // meets a different last name every time. Index 17 gets last name 17 % 12 = 5, index 18 is
    // back at first name 0 with last name 1, and index 199 gets first name 1 with last name (11 +
    // 1) % 12 = 0. The last visits spread over 1 to 30 days: id 101 gives 1 + 11 = 12.
    return person(
        id,
        `listener${id}`,
        firstNames[place],
        lastNames[(Math.floor(index / firstNames.length) + place) % lastNames.length],
        'Leeds',
        'GB',
        { lastaccess: daysAgo(1 + (id % 30)) },
    );
}

/**
 * The email is made from the username argument, so replacing the username through other would
 * leave the old address behind. A key that is present in other wins even when its value is
 * undefined.
 */
function person(
    id: number,
    username: string,
    firstname: string,
    lastname: string,
    city: string,
    country: string,
    other: Partial<User>,
): User {
    // The empty preferences object is made anew in each call, so accounts don't share one and a
    // change to one can't show up in another.
    return {
        id,
        username,
        password: 'learn',
        firstname,
        lastname,
        email: `${username}@riverside.example`,
        city,
        country,
        description: '',
        interests: '',
        department: '',
        lang: 'en',
        timezone: '99',
        firstaccess: daysAgo(200),
        lastaccess: daysAgo(4),
        isAdmin: false,
        confirmed: true,
        suspended: false,
        policyagreed: true,
        forcePasswordChange: false,
        preferences: {},
        ...other,
    };
}

export const fullName = (user: User): string => `${user.firstname} ${user.lastname}`;
