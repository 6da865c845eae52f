import { CoreError } from './error';

export interface ErrorButton {
    text: string;
    role?: string;
    cssClass?: string | string[];
    /** Returning false keeps the alert open. */
    handler?: (value: unknown) => unknown;
}

/** A failure shown with a heading or buttons of its own. */
export class CoreErrorWithOptions extends CoreError {
    override name = 'CoreErrorWithOptions';

    constructor(
        message?: string,
        public title?: string,
        public buttons?: ErrorButton[],
    ) {
        super(message);
    }
}
