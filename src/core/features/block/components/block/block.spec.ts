/*
 * Renders the place of a block and follows its text while handlers are registered and the page
 * passes new block records. A small component that counts its loads shows whether the block was
 * loaded again in the same instance or created anew. The server and the signed-in account are
 * shared by the tests, and so are the registered handlers, which is why each test uses its own
 * block name.
 */
import { Component, type ComponentRef } from '@angular/core';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreBlockBaseComponent } from '../../classes/base-block-component';
import { CoreBlockDelegate } from '../../services/block-delegate';
import { CoreBlockPreRenderedComponent } from '../pre-rendered/pre-rendered';
import { CoreBlockComponent } from './block';

@Component({ template: '{{ block.configsRecord?.["text"]?.value }} {{ loads }}' })
class NoticeComponent extends CoreBlockBaseComponent {
    loads = 0;

    constructor() {
        super('NoticeComponent');
    }

    protected override async fetchContent(): Promise<void> {
        // The base class calls this on init and again when a later `block` input arrives, so the
        // number on the screen tells how often the instance has loaded.
        this.loads++;
    }
}

/**
 * The value is a JSON string, quotes included, and appears as Hello without them. "Bye" further
 * down is not valid JSON and appears as it is.
 */
const makeBlock = (members: Partial<CourseBlock> = {}): CourseBlock =>
    ({
        instanceid: 1,
        name: 'notice',
        visible: true,
        configs: [{ name: 'text', value: '"Hello"', type: 'plain' }],
        ...members,
    }) as CourseBlock;

describe('the place of a block', () => {
    const { app, server, signIn } = useAccounts();
    let host: ComponentRef<CoreBlockComponent>;

    const expectText = (text: string) =>
        expect
            .poll(() => {
                // The component is created outside a page, and its content arrives asynchronously,
                // so each poll has to run change detection before it reads the text.
                host.changeDetectorRef.detectChanges();

                return host.location.nativeElement.textContent.trim();
            })
            .toBe(text);

    beforeAll(async () => {
        server.functions['core_filters_get_available_in_context'] = () => ({ filters: [], warnings: [] });
        await signIn();
        await CoreFilterDelegate.updateHandlers();
    });

    test('fills when a plug-in brings the type, and follows the page from then on', async () => {
        host = render(app, CoreBlockComponent);
        host.setInput('block', makeBlock());
        await expectText('');

        // A type that has nothing to do with it.
        CoreBlockDelegate.registerHandler({ name: 'Other', blockName: 'other', isEnabled: async () => true });
        await CoreBlockDelegate.updateHandlers();
        await expectText('');

        CoreBlockDelegate.registerHandler({
            name: 'Notice',
            blockName: 'notice',
            isEnabled: async () => true,
            getDisplayData: () => ({ title: 'Notice', component: NoticeComponent }),
        });
        // No update of the handlers is requested here: registering the awaited type has to be
        // enough to fill the place.
        await expectText('Hello 1');
        const { instance } = host.instance.dynamicComponent!;

        // A refresh of the page brings a new record: the block loads again and keeps its state.
        host.setInput('block', makeBlock({ configs: [{ name: 'text', value: 'Bye', type: 'plain' }] as never }));
        // The count goes from 1 to 2 only if the instance survives. A new one would show "Bye 1".
        await expectText('Bye 2');
        expect(host.instance.dynamicComponent!.instance).toBe(instance);

        host.setInput('block', makeBlock({ visible: false }));
        await expectText('');

        host.setInput('block', makeBlock());
        // Hiding the block has discarded its component, so the count starts at 1 again.
        await expectText('Hello 1');
        host.destroy();
    });

    test('has a title that the site may have written in markup', async () => {
        const block = makeBlock({ contents: { title: '', content: '<p>Noon</p>' } as CourseBlock['contents'] });
        // The entity and the tag have to be interpreted, not shown: the heading's text becomes
        // "High & low water".
        const title = 'High &amp; <b>low</b> water';
        const component = render(app, CoreBlockPreRenderedComponent, { block, title });

        await expect
            .poll(() => component.location.nativeElement.querySelector('h2')?.textContent.trim())
            .toBe('High & low water');
        component.destroy();
    });

    test('stays empty when the block is hidden while its type is awaited', async () => {
        host = render(app, CoreBlockComponent);
        // No handler has this name yet, so the place starts waiting for the type and is still
        // waiting when the block is hidden.
        host.setInput('block', makeBlock({ name: 'late' }));
        await expectText('');
        host.setInput('block', makeBlock({ name: 'late', visible: false }));
        await expectText('');

        const getDisplayData = vi.fn();
        CoreBlockDelegate.registerHandler({
            name: 'Late',
            blockName: 'late',
            isEnabled: async () => true,
            getDisplayData,
        });
        await CoreBlockDelegate.updateHandlers();
        await expectText('');
        // An empty place alone would prove little, since the mock returns no display data. The
        // handler must not even be asked.
        expect(getDisplayData).not.toHaveBeenCalled();
        host.destroy();
    });
});
