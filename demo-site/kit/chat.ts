/*
 * Declares the fields of one chat message; `beep` may be absent.
 */
import { bool, int, text } from './types';

export const chatMessageRecord = {
    id: int(),
    userid: int(),
    issystem: bool(),
    message: text(),
    timestamp: int(),
    beep: text().optional(),
};
