import { Component } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { useApp } from '../../../../testing/unit/app';
import { leaveUnreadablePage } from './route-records';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

describe('a page that can’t read its course', () => {
    useApp();

    it('is left with a word, but only by those who still see it', async () => {
        const say = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        const goBack = vi.spyOn(CoreNavigator.instance, 'back').mockResolvedValue();
        Router.resetConfig(['course/5', 'grades'].map(path => ({ path, component: PageComponent })));
        await CoreNavigator.navigate('/course/5');
        const route = CoreNavigator.getCurrentRoute();

        leaveUnreadablePage(route, 'Gone');
        expect(say).toHaveBeenCalledExactlyOnceWith('Gone');
        expect(goBack).toHaveBeenCalledOnce();

        await CoreNavigator.navigate('/grades');
        leaveUnreadablePage(route, 'Gone');
        expect(say).toHaveBeenCalledOnce();
        expect(goBack).toHaveBeenCalledOnce();
    });
});
