import { toFormFields } from '../services/ws/parameters';

/** Writes records the way that browsers send forms. */
export class CoreInterceptor {
    /** @param keepEmpty Whether fields without a value go as empty texts. Otherwise they are left out. */
    static serialize(data: object, keepEmpty = false): string {
        return new URLSearchParams(toFormFields(data, keepEmpty)).toString();
    }
}
