import { CoreError } from '@core/classes/errors/error';

/** What people read when a template can't be shown. What is wrong with it stands in the log. */
export class TemplateError extends CoreError {
    constructor() {
        super('Template has some errors and cannot be displayed.');
    }
}
