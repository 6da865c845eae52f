/*
 * Follows one draft area from its making to its saving. Files of a forum attachment area are
 * copied out, changed apart from it and copied back, with the area checked after each step to show
 * when it changes.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { readContent, type StoredFile } from '../content/files';
import { SITES } from '../server';
import { Site } from '../site';
import { contextId } from './contexts';
import { createDraft, createDraftId, getDraftFiles, saveDraftFiles } from './drafts';

test('a form changes copies, and saving it replaces the files of the area', () => {
    const site = new Site(SITES.college, new Map());
    const user = site.users.get(2);
    const area = { contextid: contextId('module', 9001), component: 'mod_forum', filearea: 'attachment', itemid: 5 };
    const add = (filename: string, place: Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'>): void =>
        void site.files.add({ ...place, filepath: '/', filename, timemodified: 1, content: Buffer.from(filename) });
    const names = (files: StoredFile[]): string[] => files.map(({ filename }) => filename);

    add('old.txt', area);

    const draft = createDraft(site, user, area);
    assert.deepEqual(names(getDraftFiles(site, user, draft)), ['old.txt']);
    // Each call adds a row to the table of drafts, so the number moves on even when nothing is
    // uploaded.
    assert.notEqual(createDraftId(site), draft);

    // Spreading a file already in the draft puts the new one beside it.
    add('new.txt', getDraftFiles(site, user, draft)[0]);
    assert.deepEqual(names(site.files.where(area)), ['old.txt']);

    saveDraftFiles(site, user, draft, area);
    assert.deepEqual(names(site.files.where(area)), ['old.txt', 'new.txt']);
    assert.equal(String(readContent(site.files.where(area)[1])), 'new.txt');
    // Draft files lie in their user's own context, so the same number finds nothing for user 3.
    assert.equal(getDraftFiles(site, site.users.get(3), draft).length, 0);
});
