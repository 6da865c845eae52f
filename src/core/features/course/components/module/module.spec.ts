/*
 * Runs CoreCourseModuleComponent against a simulated site and checks what a row shows and what a
 * tap does. Two handlers are registered once for all the tests, and their callbacks are mocks that
 * record whether the row, its button or its cleanup was reached. A test normally gets a record
 * from read, hands it to show, then waits for the page, since much of the component's work
 * finishes after rendering. Rendered rows collect in one shared array, which is emptied after each
 * test together with the mocks' calls.
 */
import type { ComponentRef } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreFilepool } from '@core/services/filepool';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { offline } from '../../../../../testing/unit/offline';
import { render } from '../../../../../testing/unit/render';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type CourseModuleRecord,
    type ModuleCompletionData,
} from '../../services/types';
import { CoreCourseModuleComponent } from './module';

const { COMPLETION_COMPLETE, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;
const { COMPLETION_TRACKING_AUTOMATIC, COMPLETION_TRACKING_MANUAL } = CoreCourseModuleCompletionTracking;

describe('an activity in a list', () => {
    const { app, server, notes, setSections, enter } = useCourse();
    // Separate mocks for the row's own action, its file button and the cleanup, so that a test can
    // tell which of them ran.
    const open = vi.fn();
    const openFile = vi.fn();
    const released = vi.fn();
    // Filled by show and emptied after each test, so components[0] is the first row that the
    // current test rendered.
    const components: ComponentRef<CoreCourseModuleComponent>[] = [];
    let siteId: string;

    /** Reads the course again, as a refresh does. */
    const read = async (other: Partial<CourseModuleRecord> = {}): Promise<CourseModuleRecord> => {
        // By default the user ticks the activity by hand and hasn't done so yet. What is passed in
        // other comes last in the record and replaces whole properties: a test that gives
        // completiondata must give all of it, as nothing is merged.
        const completiondata = {
            state: COMPLETION_INCOMPLETE,
            timecompleted: 0,
            tracking: CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL,
        };
        const module = { id: 1, name: 'Notes', modname: 'notes', url: 'x', completiondata, ...other };
        const sections = await setSections({
            id: 1,
            name: '',
            summary: '',
            summaryformat: 1,
            modules: [module as CourseModuleRecord],
        });
        // Comes before the record is handed out. Where handlerData is set by then, the component
        // keeps it and doesn't ask the delegate again.
        await CoreCourseHelper.addHandlerDataForModules(sections, COURSE_ID);

        return sections[0].modules[0];
    };
    // Conditions are on unless a test turns them off. The module goes through setInput because
    // Angular calls ngOnChanges, where the component starts its work, for inputs set that way and
    // not for a plain assignment.
    const show = (module: CourseModuleRecord): HTMLElement => {
        const component = render(app, CoreCourseModuleComponent, { module, showCompletionConditions: true });
        component.setInput('module', module);
        components.push(component);

        return component.location.nativeElement;
    };
    // The icon is the one that the Notes handler below gives its button, so null means that this
    // button isn't in the row.
    const findFileButton = (element: HTMLElement) =>
        element.querySelector<HTMLElement>('ion-button:has(ion-icon[name="fas-file"])');

    beforeAll(async () => {
        server.functions['core_completion_update_activity_completion_status_manually'] = () => ({
            status: true,
            warnings: [],
        });
        CoreCourseModuleDelegate.registerHandler({
            name: 'Notes',
            modName: 'notes',
            isEnabled: async () => true,
            getData: ({ name, noviewlink }) => {
                // Made anew for each call, so a record that was read again starts with a hidden
                // button until it hears the status itself.
                const button = { hidden: true, icon: 'fas-file', label: 'Open the file', action: openFile };

                return {
                    title: name,
                    action: noviewlink ? undefined : open,
                    buttons: [button],
                    // DOWNLOADED sets hidden to false; every other status, such as NOT_DOWNLOADED,
                    // sets it to true.
                    updateStatus: status => (button.hidden = status !== CoreConstants.DOWNLOADED),
                    onDestroy: released,
                };
            },
        });
        CoreCourseModuleDelegate.registerHandler({
            name: 'Album',
            modName: 'album',
            isEnabled: async () => true,
            // Unlike Notes, this gives an action even when noviewlink is set, and has neither a
            // button nor a cleanup.
            getData: ({ name }) => ({ title: name, action: open }),
        });
        siteId = await enter();
        await CoreCourseModuleDelegate.updateHandlers();
    });

    afterEach(() => {
        // Destroying comes first because it calls released through onDestroy. Clearing the mocks
        // afterwards wipes that call, so the next test counts from zero.
        components.splice(0).forEach(component => component.destroy());
        vi.clearAllMocks();
    });

    test('Its type hears the download status, also when the list was read again', async () => {
        // Stored before the row exists, so the row has to ask for the status; no event will tell
        // it.
        await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADED, notes.component, 1);
        const element = show(await read());
        await vi.waitFor(() => expect(findFileButton(element)).not.toBeNull());

        // A new record for the same activity: the old one must be released exactly once, and the
        // new one, whose button starts hidden, must be told the status again.
        components[0].setInput('module', await read());
        await vi.waitFor(() => expect(released).toHaveBeenCalledTimes(1));
        await vi.waitFor(() => expect(findFileButton(element)).not.toBeNull());

        findFileButton(element)?.click();
        expect(openFile).toHaveBeenCalledTimes(1);
        // The tap on the button must not count as a tap on the row too.
        expect(open).not.toHaveBeenCalled();

        // Run inside the zone so that Angular checks the views afterwards. The handler merely
        // changes a plain property of its button, which by itself would not redraw the row.
        await NgZone.run(() =>
            CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, notes.component, 1),
        );
        await vi.waitFor(() => expect(findFileButton(element)).toBeNull());
    });

    test('What the user may not open does not open', async () => {
        const album = { modname: 'album', noviewlink: true, url: undefined };
        const [allowed, shownOnSite] = [show(await read()), show(await read(album))];

        [allowed, shownOnSite].forEach(row => row.querySelector<HTMLElement>('.core-module-name button')?.click());
        // One call for each row: the Notes record has no noviewlink, and the Album handler gives
        // an action in spite of it.
        expect(open).toHaveBeenCalledTimes(2);
    });

    test('A tap on a closed activity says why it is closed, or opens it if it has opened since', async () => {
        // The link is there to be dropped: the message expected below has the same list with "ten"
        // as plain text.
        const closed = { uservisible: false, availabilityinfo: '<ul><li>It is <a href="/clock">ten</a></li></ul>' };
        const tell = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        const module = await read(closed);
        const element = show(module);
        // Waits until nothing in the row is marked as busy, so that the checks after it see the
        // outcome of the tap.
        const tap = async (): Promise<void> => {
            element.querySelector<HTMLElement>('.core-module-name button')!.click();
            await vi.waitFor(() => expect(element.querySelector('.core-busy')).toBeNull());
        };

        await tap();
        const error = { title: 'Notes', message: '<ul><li>It is ten</li></ul>' };
        expect(tell).toHaveBeenLastCalledWith(expect.objectContaining(error));
        await offline(tap);
        // Without a connection the known reason is still given, followed by a note that there is
        // none.
        error.message = expect.stringMatching(/It is ten.+There is no connection/);
        expect(tell).toHaveBeenLastCalledWith(expect.objectContaining(error));
        expect(open).not.toHaveBeenCalled();

        // Changes the course on the site only. The row keeps its first record, so the next tap has
        // to find out by itself that the activity has opened.
        await read();
        await tap();
        expect(open).toHaveBeenCalledOnce();
        // Still the two messages from before: the tap that opened the activity showed none.
        expect(tell).toHaveBeenCalledTimes(2);
        components[0].changeDetectorRef.detectChanges();
        expect(element.textContent).not.toContain('It is ten');
    });

    test.each([
        { what: 'a locked page', module: { url: undefined, uservisible: false }, isNamed: true },
        { what: 'an activity of a type that the app doesn’t know', module: { modname: 'maze' }, isNamed: true },
        { what: 'a text in the course', module: { noviewlink: true, description: 'Welcome' }, isNamed: false },
    ])('The name of $what shows: $isNamed', async ({ module, isNamed }) => {
        const element = show(await read({ name: 'Wetlands', ...module }));

        // Waits for the text that this case expects. Otherwise the check that the name is missing
        // could pass on a row that is still empty.
        await vi.waitFor(() => expect(element.innerText).toContain(isNamed ? 'Wetlands' : 'Welcome'));
        expect(element.innerText.includes('Wetlands')).toBe(isNamed);
    });

    test('A text of a plug-in that comes late has no icon', async () => {
        const module = await read({ modname: 'album', noviewlink: true });
        const element = show(module);
        await vi.waitFor(() => expect(element.querySelector('core-mod-icon')).not.toBeNull());

        // Handler data without an action, set on the record that is already shown, turns the row
        // into a text at the next change detection.
        module.handlerData = { icon: '', title: '<p>Reeds grow here.</p>' };
        components[0].changeDetectorRef.detectChanges();
        expect(element.querySelector('core-mod-icon')).toBeNull();
    });

    test.each([
        { tracking: COMPLETION_TRACKING_AUTOMATIC, state: COMPLETION_COMPLETE, shown: 'Done' },
        { tracking: COMPLETION_TRACKING_AUTOMATIC, state: COMPLETION_INCOMPLETE, shown: 'To do' },
        { tracking: COMPLETION_TRACKING_MANUAL, state: COMPLETION_COMPLETE, shown: 'Done' },
    ])('A course that hides its conditions shows the state all the same: $shown', async ({ shown, ...completion }) => {
        // The rule's description is what must stay out of the row, while the badge still tells the
        // state.
        const details = [{ rulename: 'a', rulevalue: { status: completion.state, description: 'Read it all' } }];
        const completiondata = { ...completion, details, istrackeduser: true } as ModuleCompletionData;
        const element = show(await read({ completiondata }));
        // Overrides the true that show passes.
        components[0].setInput('showCompletionConditions', false);

        await vi.waitFor(() =>
            expect(element.querySelector('.core-completion-badge')?.textContent?.trim()).toBe(shown),
        );
        expect(element.textContent).not.toContain('Read it all');
    });

    test('A tick shows wherever the activity does', async () => {
        // Two records of the same activity, each with its own completion data. Only the first row
        // is ticked, yet both records must end up complete.
        const modules = [await read(), await read()];
        const [list] = modules.map(show);

        const tick = () => list.querySelector<HTMLElement>('core-course-module-manual-completion ion-button');
        await vi.waitFor(() => expect(tick()).not.toBeNull());
        tick()?.click();

        await vi.waitFor(() =>
            expect(modules.map(({ completiondata }) => completiondata?.state)).toEqual([
                COMPLETION_COMPLETE,
                COMPLETION_COMPLETE,
            ]),
        );
    });
});
