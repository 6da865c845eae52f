/*
 * Makes sure that a chat's page asks the site again when the session date it has kept is already
 * over.
 */
import { NgZone } from '@angular/core';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModChat } from '../../services/chat';
import { AddonModChatIndexComponent } from './index';

describe("A chat's page", () => {
    const { app, server, signIn } = useAccounts();

    it('tells the next session when the site names it some minutes after one has begun', async () => {
        const now = Math.floor(Date.now() / 1000);
        let chattime = now - 60;
        server.functions = {
            // The answer is built at each call, so changing chattime later changes what the site
            // says from then on.
            mod_chat_get_chats_by_courses: () => ({
                chats: [{ id: 12, coursemodule: 70, course: 7, schedule: 2, chattime }],
            }),
        };
        // This first read leaves an answer with a session that began 60 seconds ago.
        await signIn();
        // It was read after the session had begun, so none of its dates will make the app ask again.
        await AddonModChat.getActivity(7, 70);
        // From here the site names a session one day ahead. The page can only show it by going
        // past the kept answer.
        chattime = now + 86_400;

        const module = { id: 70, instance: 12, modname: 'chat', name: 'Tea' } as CourseModuleRecord;
        const show = () => render(app, AddonModChatIndexComponent, { module, courseId: 7 });
        const screen = app.injector.get(NgZone).run(show);
        const element: HTMLElement = screen.location.nativeElement;
        await vi.waitFor(() => expect(element.innerText).toContain('The next session begins on'), 10_000);
        screen.destroy();
    });
});
