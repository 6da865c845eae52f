/**
 * Every place of the site has a context id, which its file addresses and some parameters carry.
 * Here the id tells the level and the record, so that nothing has to be looked up.
 */
const LEVELS = ['system', 'course', 'module', 'user', 'coursecat', 'block'] as const;

export type ContextLevel = (typeof LEVELS)[number];

const SIZE = 1_000_000;

export function contextId(level: ContextLevel, instanceId = 1): number {
    return LEVELS.indexOf(level) * SIZE + instanceId;
}

export function readContextId(id: number): { level: ContextLevel; instanceId: number } | undefined {
    const level = LEVELS[Math.floor(id / SIZE)];

    return level && { level, instanceId: id % SIZE };
}
