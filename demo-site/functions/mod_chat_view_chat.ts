/*
 * Defines the view function for chats, which takes `chatid`.
 */
import { chats } from '../content/activities/chat';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(chats, 'chatid');
