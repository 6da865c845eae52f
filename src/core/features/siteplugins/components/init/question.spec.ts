/*
 * Checks what holds once a plug-in's question reports that it is rendered: with a sound template
 * its field already has the answer, and with a broken one there is no field and `onAbort` has
 * fired once.
 */
import { EventEmitter } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../../../testing/unit/app';
import { render } from '../../../../../testing/unit/render';
import { CoreSitePlugins } from '../../services/siteplugins';
import type { RegisteredPluginHandler } from '../../services/types';
import { CoreSitePluginsQuestionComponent } from './question';

describe('The question of a plug-in', () => {
    const app = useApp();

    // Whoever reads the page's answers waits until a question is ready: a field that is missing looks like a cleared one.
    it.each([
        ['is ready when its field has the answer', '<input name="answer" [(ngModel)]="question.answer" />', ['7'], 0],
        ['is given up when its template has errors', '<p>{{ broken </div>', [], 1],
    ])('%s', async (type, html, answers, aborts) => {
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        // The title of the case doubles as the question's type, so the two cases don't share a
        // handler. The component asks for `qtype_` plus that title and gets the name under which
        // the template is stored next.
        CoreQuestionDelegate.registerHandler({ name: type, type: `qtype_${type}`, isEnabled: () => true });
        CoreSitePlugins.setSitePluginHandler(type, {
            handlerSchema: { methodTemplates: [{ id: 'main', html }] },
        } as RegisteredPluginHandler);
        const onAbort = new EventEmitter<void>();
        const abort = vi.fn();
        onAbort.subscribe(abort);

        const given = { question: { type, answer: '7' }, onAbort };
        const part = render(app, CoreSitePluginsQuestionComponent, given as object);
        await part.instance.rendered;

        const fields = [...(part.location.nativeElement as HTMLElement).querySelectorAll('input')];
        // Read right after `rendered`, without further waiting: a field that got its 7 only later
        // would fail here.
        expect(fields.map(({ value }) => value)).toEqual(answers);
        expect(abort).toHaveBeenCalledTimes(aborts);
        part.destroy();
    });
});
