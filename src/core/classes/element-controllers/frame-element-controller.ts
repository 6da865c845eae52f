import { ElementController } from './element-controller';

export type FrameElement = HTMLIFrameElement | HTMLFrameElement | HTMLObjectElement | HTMLEmbedElement;

/** Takes a frame out of the page while it is off, so that nothing in it runs or plays. */
export class FrameElementController extends ElementController {
    private readonly placeholder = document.createComment('disabled frame placeholder');

    constructor(
        private readonly frame: FrameElement,
        enabled: boolean,
    ) {
        super(enabled);

        if (!enabled) {
            this.onDisabled();
        }
    }

    protected override onEnabled(): void {
        this.placeholder.replaceWith(this.frame);
    }

    protected override onDisabled(): void {
        this.frame.replaceWith(this.placeholder);
    }
}
