const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The current time in seconds, as the site counts it. */
export const now = (): number => Math.floor(Date.now() / 1000);

export const minutesAgo = (minutes: number): number => now() - minutes * MINUTE;
export const hoursAgo = (hours: number): number => now() - hours * HOUR;
export const daysAgo = (days: number): number => now() - days * DAY;
export const daysAhead = (days: number): number => now() + days * DAY;
