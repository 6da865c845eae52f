import type { ComponentRef } from '@angular/core';
import { CoreDevice } from '@core/native/device';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../../testing/unit/app';
import { openDatabases } from '../../../testing/unit/databases';
import { render } from '../../../testing/unit/render';
import { CoreSendMessageFormComponent } from './send-message-form';

const ENTER = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true };

describe('CoreSendMessageFormComponent', () => {
    const app = useApp();
    let form: ComponentRef<CoreSendMessageFormComponent>;
    let sent: string[];
    let typed: string[];

    const open = async (members: Partial<CoreSendMessageFormComponent> = {}): Promise<HTMLTextAreaElement> => {
        form = render(app, CoreSendMessageFormComponent, { message: 'Hello', ...members });
        sent = [];
        typed = [];
        form.instance.onSubmit.subscribe(message => sent.push(message));
        form.instance.textSubmit.subscribe(message => typed.push(message));
        await CoreConfig.get(CoreConstants.SETTINGS_SEND_ON_ENTER, 1);

        return form.location.nativeElement.querySelector('textarea');
    };

    beforeAll(openDatabases);
    afterEach(() => {
        form.destroy();
        vi.restoreAllMocks();
    });

    it.each<{
        press: KeyboardEventInit;
        release?: KeyboardEventInit;
        sendOnEnter: boolean;
        sends: boolean;
        why: string;
    }>([
        { press: {}, sendOnEnter: true, sends: true, why: 'Enter' },
        { press: { shiftKey: true }, sendOnEnter: true, sends: false, why: 'Shift and Enter' },
        { press: { ctrlKey: true }, sendOnEnter: true, sends: false, why: 'Control and Enter' },
        {
            press: { shiftKey: true },
            release: {},
            sendOnEnter: true,
            sends: false,
            why: 'Shift and Enter, released Shift first',
        },
        { press: { isComposing: true }, release: {}, sendOnEnter: true, sends: false, why: 'Enter to confirm a word' },
        { press: {}, sendOnEnter: false, sends: false, why: 'Enter' },
        { press: { ctrlKey: true }, sendOnEnter: false, sends: true, why: 'Control and Enter' },
        {
            press: { ctrlKey: true },
            release: {},
            sendOnEnter: false,
            sends: true,
            why: 'Control and Enter, released Control first',
        },
    ])('$why: sends is $sends when Enter sends is $sendOnEnter', async ({ press, release, sendOnEnter, sends }) => {
        const field = await open();
        CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter });

        const isLeftToField = field.dispatchEvent(new KeyboardEvent('keydown', { ...ENTER, ...press }));
        expect(isLeftToField).toBe(!sends);
        expect(sent).toEqual([]);

        field.dispatchEvent(new KeyboardEvent('keyup', { ...ENTER, ...(release ?? press) }));
        expect(sent).toEqual(sends ? ['Hello'] : []);
    });

    it('sends with Command and Enter, whose release macOS keeps to itself', async () => {
        const field = await open();
        CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter: false });

        field.dispatchEvent(new KeyboardEvent('keydown', { ...ENTER, metaKey: true }));
        expect(sent).toEqual(['Hello']);
    });

    it.each([
        { platform: 'browser', setting: undefined, sends: true },
        { platform: 'android', setting: undefined, sends: false },
        { platform: 'android', setting: 1, sends: true },
        { platform: 'browser', isTouched: true, setting: undefined, sends: false },
    ])(
        'starts as the user wants it: $setting on $platform',
        async ({ platform, isTouched = false, setting, sends }) => {
            Object.assign(app.injector.get(CoreDevice), { platform });
            vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: isTouched } as MediaQueryList);
            await CoreConfig.delete(CoreConstants.SETTINGS_SEND_ON_ENTER);
            if (setting !== undefined) {
                await CoreConfig.set(CoreConstants.SETTINGS_SEND_ON_ENTER, setting);
            }
            const field = await open();

            ['keydown', 'keyup'].forEach(type => field.dispatchEvent(new KeyboardEvent(type, ENTER)));
            expect(sent).toHaveLength(sends ? 1 : 0);
            Object.assign(app.injector.get(CoreDevice), { platform: 'browser' });
        },
    );

    it('sends lines as one text, and nothing but blanks never', async () => {
        const field = await open({ message: ' One\ntwo \n' });

        form.instance.submitForm(new Event('submit'));
        expect(sent).toEqual(['One<br>two']);
        expect(typed).toEqual(['One\ntwo']);
        await vi.waitFor(() => expect(field.value).toBe(''));

        form.instance.message = ' \n ';
        form.instance.submitForm(new Event('submit'));
        expect(sent).toHaveLength(1);
        expect(form.instance.message).toBe(' \n ');
    });
});
