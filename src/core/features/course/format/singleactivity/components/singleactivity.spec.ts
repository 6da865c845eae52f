/*
 * Follows one component through three states of the same course: the activity is closed, then open
 * but of an unknown type, then open with a handler that has come late. The state changes only
 * through new sections and a newly registered handler, as with a refresh in the app. The component
 * is kept throughout, so the test also shows that an earlier result doesn't stick.
 */
import { Component } from '@angular/core';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { useAccounts } from '../../../../../../testing/unit/account';
import { render } from '../../../../../../testing/unit/render';
import { CoreCourseFormatSingleActivityComponent } from './singleactivity';

/**
 * Stands for an activity's screen: its text can only appear if this class has been created.
 */
@Component({ template: 'Air, brakes, chain' })
class BikeCheck {}

describe('a course that is one activity', () => {
    const { app, server, signIn } = useAccounts();

    it('says why the activity is closed or not known, and shows it once it is open and known', async () => {
        server.functions['core_filters_get_available_in_context'] = () => ({ filters: [], warnings: [] });
        await signIn();
        await Promise.all([CoreCourseModuleDelegate.updateHandlers(), CoreFilterDelegate.updateHandlers()]);
        // A new array each time, so that setInput sees a change and ngOnChanges runs again.
        const makeSections = (isOpen: boolean): object[] => [
            {
                id: 1,
                modules: [
                    {
                        id: 3,
                        name: 'Bike check',
                        modname: 'unknown',
                        uservisible: isOpen,
                        availabilityinfo: isOpen ? undefined : 'Not available until Monday',
                    },
                ],
            },
        ];
        const component = render(app, CoreCourseFormatSingleActivityComponent);
        component.setInput('course', { id: 5 });
        component.setInput('sections', makeSections(false));
        const element: HTMLElement = component.location.nativeElement;
        await vi.waitFor(() => expect(element.innerText).toContain('Not available until Monday'));
        // A closed activity must not be passed off as one that the app doesn't support.
        expect(element.querySelector('core-course-unsupported-module')).toBeNull();

        component.setInput('sections', makeSections(true));
        // The component class is set after an await in ngOnChanges, so each try runs change
        // detection again until the template has caught up.
        await vi.waitFor(() => {
            component.changeDetectorRef.detectChanges();
            expect(element.querySelector('core-course-unsupported-module')).not.toBeNull();
        });
        expect(element.innerText).not.toContain('Bike check');

        // Up to here no handler answers for "unknown", which is what made the unsupported notice
        // appear.
        CoreCourseModuleDelegate.registerHandler({
            name: 'Unknown',
            modName: 'unknown',
            isEnabled: async () => true,
            getData: () => ({ icon: '', title: '' }),
            getMainComponent: () => BikeCheck,
        });
        // This must be done before the sections are set again, because ngOnChanges looks for the
        // activity's component only at that moment.
        await CoreCourseModuleDelegate.updateHandlers();
        // The user has pulled to refresh.
        component.setInput('sections', makeSections(true));
        // The notice was shown before, so this passes only if the component asks the delegate
        // again after having found nothing.
        await vi.waitFor(() => {
            component.changeDetectorRef.detectChanges();
            expect(element.innerText).toContain('Air, brakes, chain');
        });
        component.destroy();
    });
});
