import type { Site } from '../site';

type Change = (site: Site) => void;

const changes: Change[] = [];

/** Adds something that a teacher changes between two visits, so that update checks have work to do. */
export function defineChange(change: Change): void {
    changes.push(change);
}

export function publishChanges(site: Site): void {
    changes.forEach(change => change(site));
}
