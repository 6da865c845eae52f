/*
 * Keeps the phones of users in a table, one row for each, with what is needed to tell them apart
 * and to reach them. The table starts with a single phone, enabled, which belongs to the demo's
 * student.
 */
import { daysAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import { STUDENT_ID } from './people';

export interface UserDevice {
    id: number;
    user: number;
    appid: string;
    name: string;
    model: string;
    platform: string;
    version: string;
    pushid: string;
    uuid: string;
    publickey: string;
    enable: boolean;
    timecreated: number;
}

/** Phones that get notifications. */
export const devices = defineTable<UserDevice>('user_devices', () => [
    {
        id: 1,
        user: STUDENT_ID,
        appid: 'com.rirarodazuzu.tavisk',
        name: 'Harbour',
        model: 'One 5',
        platform: 'android-fcm',
        version: '14',
        pushid: 'old-phone',
        uuid: '0b7c',
        publickey: '',
        enable: true,
        timecreated: daysAgo(120),
    },
]);
