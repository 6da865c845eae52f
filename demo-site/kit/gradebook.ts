import { courses } from '../content/courses';
import { grades, outcomeGrades } from '../content/grades';
import type { User } from '../content/people';
import type { Site } from '../site';
import { findModule, getModules } from './activities';
import { isTeacher } from './access';

/** What somebody got, as a teacher has typed it. */
export interface Result {
    /** Null: not graded yet. */
    grade: number | null;
    /** HTML. Files are named with the placeholder "@@PLUGINFILE@@". */
    feedback?: string;
    time?: number;
}

export interface Item {
    name: string;
    /** The activity that it belongs to. Its results are in the table `grades`. */
    cmid?: number;
    /** The highest grade; of a scale, the number of its steps. */
    max: number;
    scale?: string[];
    /** For an outcome of the activity. */
    outcome?: { id: number; itemnumber: number };
    weight?: number;
    /** Students don't see it. */
    hidden?: boolean;
    /** Doesn't count. */
    excluded?: boolean;
    result?: (user: User) => Result;
}

export interface Category {
    name: string;
    weight?: number;
    items: (Category | Item)[];
}

type Source = (site: Site) => Category['items'];

const sources = new Map<number, Source>();

/** Gives a course a gradebook of its own. Others list what is graded in their activities. */
export function defineGradebook(courseId: number, source: Source): void {
    sources.set(courseId, source);
}

export interface Entry {
    /** Of the grade item. The total of a category has one too. */
    id: number;
    kind: 'category' | 'item' | 'total';
    name: string;
    /** 1 for the course itself. */
    level: number;
    item?: Item;
    category: Category;
    /** How many entries stand below a category's name. */
    length: number;
    /** Part of the category above it, 0 to 1. */
    weight: number;
    result: Result;
    max: number;
}

/** A course's gradebook as somebody's report shows it: names of categories, what is in them, and their totals. */
export function readGradebook(site: Site, courseId: number, student: User, reader: User): Entry[] {
    const root: Category = {
        name: site.rows(courses).get(courseId).fullname,
        items: sources.get(courseId)?.(site) ?? listActivities(site, courseId),
    };
    const showsHidden = isTeacher(site, reader, courseId);
    // Hidden items keep their numbers.
    let id = courseId * 100;

    const read = (category: Category, level: number, weight: number): Entry[] => {
        const head: Entry = {
            id: id++,
            kind: 'category',
            name: category.name,
            level,
            category,
            length: 0,
            weight,
            result: { grade: null },
            max: 100,
        };
        const sum = category.items.reduce((total, entry) => total + getWeight(entry), 0) || 1;
        const below = category.items.flatMap((entry): Entry[] => {
            const part = getWeight(entry) / sum;

            if ('items' in entry) {
                return read(entry, level + 1, part);
            }

            const itemId = id++;

            return entry.hidden && !showsHidden
                ? []
                : [
                      {
                          id: itemId,
                          kind: 'item',
                          name: entry.name,
                          level: level + 1,
                          item: entry,
                          category,
                          length: 0,
                          weight: part,
                          result: getResult(site, entry, student),
                          max: entry.max,
                      },
                  ];
        });
        const counted = below.filter(
            entry =>
                entry.result.grade !== null &&
                !entry.item?.hidden &&
                !entry.item?.excluded &&
                (entry.kind === 'total' ? entry.level === level + 2 : entry.level === level + 1),
        );
        const countedWeight = counted.reduce((total, entry) => total + entry.weight, 0);
        const grade = countedWeight
            ? counted.reduce((total, entry) => total + (entry.result.grade! / entry.max) * 100 * entry.weight, 0) /
              countedWeight
            : null;
        const total: Entry = {
            ...head,
            id: id++,
            kind: 'total',
            name: level === 1 ? 'Course total' : `${category.name} total`,
            level: level + 1,
            result: { grade },
        };
        head.length = below.length + 1;

        return [head, ...below, total];
    };

    return read(root, 1, 1);
}

/** Somebody's total in a course, of 100. */
export function getCourseTotal(site: Site, courseId: number, student: User): number | null {
    return readGradebook(site, courseId, student, student).at(-1)!.result.grade;
}

function getWeight(entry: Category | Item): number {
    return 'excluded' in entry && entry.excluded ? 0 : (entry.weight ?? 1);
}

function getResult(site: Site, item: Item, student: User): Result {
    if (!item.cmid) {
        return item.result?.(student) ?? { grade: null };
    }
    if (item.outcome) {
        const { itemnumber } = item.outcome;
        const value = site.rows(outcomeGrades).first({ cmid: item.cmid, user: student.id, item: itemnumber })?.value;

        return { grade: value || null };
    }

    const {
        grade = null,
        feedback,
        timemodified,
    } = site.rows(grades).first({ cmid: item.cmid, user: student.id }) ?? {};

    return { grade, feedback, time: timemodified };
}

function listActivities(site: Site, courseId: number): Item[] {
    return getModules(site, courseId)
        .filter(({ activity }) => activity.grade)
        .flatMap(({ id }) => [describeActivity(site, id), ...describeOutcomes(site, id)]);
}

/** Their grade items have numbers above those of the activities themselves. */
function describeOutcomes(site: Site, cmid: number): Item[] {
    return (findModule(site, cmid)?.activity.outcomes ?? []).map(({ id, name, scale }, index) => ({
        ...{ name, cmid, scale, max: scale.length, excluded: true },
        outcome: { id, itemnumber: 1000 + index },
    }));
}

/** The grade item of an activity. */
export function describeActivity(site: Site, cmid: number, settings: Partial<Item> = {}): Item {
    const activity = findModule(site, cmid)?.activity;

    return {
        name: activity?.name ?? '',
        cmid,
        max: activity?.grade ?? 100,
        ...(activity?.gradeScale && { scale: activity.gradeScale }),
        ...settings,
    };
}
