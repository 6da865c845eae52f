/*
 * Lists chats by course; one with a chat time counts as scheduled, the others get 0 for both
 * fields.
 */
import { chats } from '../content/activities/chat';
import { defineInstancesFunction } from '../kit/instances-function';
import { int } from '../kit/types';

export default defineInstancesFunction(
    chats,
    'chats',
    { chattime: int(), schedule: int(), keepdays: int(), studentlogs: int() },
    ({ chattime }) => ({ chattime: chattime ?? 0, schedule: Number(!!chattime), keepdays: 0, studentlogs: 1 }),
);
