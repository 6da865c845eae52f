/*
 * Checks which handler answers for a course: that of its format, or the default one where the
 * format is unknown or silent. The app's formats and two made-up ones are registered once, on a
 * mocked site, and all tests share them and the same four sections. The made-up formats cover what
 * the real ones hardly show: an older method name, a forced choice and promises that reject.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { useApp } from '../../../../testing/unit/app';
import { registerCourseFormats } from '../format/formats';
import { CoreCourseFormatDelegate, type FormatTypeHandler } from './format-delegate';
import type { CourseSectionRecord } from './types';

const DAY = 24 * 60 * 60;
/**
 * Ids start at 100 and section numbers at 0, so an expected id of 102 means section 2.
 */
const makeSections = (count: number): CourseSectionRecord[] =>
    Array.from({ length: count }, (_, section) => ({
        id: 100 + section,
        section,
        name: `Section ${section}`,
        summary: '',
        summaryformat: 1,
        modules: [],
    }));

describe('formats of courses', () => {
    const sections = makeSections(4);
    useApp();

    beforeAll(async () => {
        vi.spyOn(CoreSites.instance, 'getCurrentSite').mockReturnValue({
            getId: () => 'site',
            isFeatureDisabled: () => false,
        } as unknown as CoreSite);

        const handlers: FormatTypeHandler[] = [
            {
                name: 'Choosy',
                format: 'choosy',
                isEnabled: () => true,
                // Only the older name is there, so `displayCourseIndex` has to ask this one before
                // it turns to the default handler.
                displaySectionSelector: () => false,
                getCurrentSection: async () => ({ section: sections[2], forceSelected: true }),
                getAllSectionsComponent: () => Promise.reject(new Error('Not found')),
            },
            {
                name: 'Broken',
                format: 'broken',
                isEnabled: () => true,
                displayCourseIndex: () => false,
                getCurrentSection: () => Promise.reject(new Error('No section')),
            },
        ];
        registerCourseFormats();
        handlers.forEach(handler => CoreCourseFormatDelegate.registerHandler(handler));
        // The questions in the first test are answered synchronously, so the handlers must be
        // ready before it starts.
        await CoreCourseFormatDelegate.updateHandlers();
    });

    afterAll(() => vi.restoreAllMocks());

    it('answer for themselves, or leave it to the default', () => {
        const questions = ['displayCourseIndex', 'canViewAllSections', 'displayBlocks'] as const;
        const ask = (format?: string): boolean[] =>
            questions.map(question => CoreCourseFormatDelegate[question]({ id: 5, format }));

        expect(ask('topics')).toEqual([true, true, true]);
        expect(ask('unheard-of')).toEqual([true, true, true]);
        expect(ask()).toEqual([true, true, true]);
        expect(ask('social')).toEqual([false, false, true]);
        expect(ask('choosy')).toEqual([false, true, true]);
        // This format answers only the first question; the other two answers come from the default
        // handler.
        expect(ask('broken')).toEqual([false, true, true]);
    });

    it('choose the section to open', async () => {
        // Start dates are in seconds, while `Date.now()` gives milliseconds.
        const now = Date.now() / 1000;
        const choose = async (course: Record<string, unknown>): Promise<[number, boolean]> => {
            const { section, forceSelected } = await CoreCourseFormatDelegate.getCurrentSection(
                { id: 5, ...course },
                sections,
            );

            return [section.id, forceSelected];
        };

        expect(await choose({ format: 'choosy' })).toEqual([102, true]);
        // The rejection is caught and logged by the delegate, which then takes the first section.
        expect(await choose({ format: 'broken' })).toEqual([100, false]);
        expect(await choose({ format: 'topics' })).toEqual([100, false]);
        expect(await choose({ format: 'topics', marker: 3 })).toEqual([103, false]);
        // Day 8 lies in the second week, days 7 to 13. Section 0 belongs to no week, so week 2 is
        // section 2 with id 102.
        expect(await choose({ format: 'weeks', startdate: now - 8 * DAY })).toEqual([102, false]);
        expect(await choose({ format: 'weeks', startdate: now + DAY })).toEqual([100, false]);
        // Day 60 falls in week 9, but the sections end at week 3, so the first section opens.
        expect(await choose({ format: 'weeks', startdate: now - 60 * DAY })).toEqual([100, false]);
    });

    it("open courses without a component that can't be had", async () => {
        expect(await CoreCourseFormatDelegate.getAllSectionsComponent({ id: 5, format: 'choosy' })).toBeUndefined();
    });
});
