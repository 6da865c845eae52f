/*
 * Describes SCORM activities, but holds back the details of those that are closed or have no
 * package file. The shared instances function does the listing, with a callback that returns
 * either all details or none. The exported function wraps that listing: it runs it first, then
 * goes through the activities in the answer and warns about each that is closed. Both steps rely
 * on isClosed, so they agree on what is held back for its times.
 */
import { createHash } from 'node:crypto';
import {
    SCORM_COUNTED_ATTEMPTS,
    SCORM_FORCED_ATTEMPTS,
    SCORM_GRADE_METHODS,
    SCORM_SKIP_VIEW,
    SCORM_VERSION,
} from '../../src/core/site-protocol/scorm';
import { type Scorm, scorms } from '../content/activities/scorm';
import { getFileSize, readContent } from '../content/files';
import { now } from '../kit/clock';
import type { SiteFunction } from '../kit/function';
import { defineInstancesFunction } from '../kit/instances-function';
import { findPackageFile, getPartId } from '../kit/scorm';
import { bool, file, float, int, list, text, type Warning } from '../kit/types';

/**
 * A missing time leaves its side open. A stored timeclose of 0 is not the same as a missing one:
 * it lies in the past, so it closes the activity. Both comparisons are strict, so the activity is
 * still open at the very second of either bound.
 */
const isClosed = ({ timeopen = 0, timeclose = Infinity }: Scorm): boolean => timeopen > now() || timeclose < now();

/**
 * All these fields are optional, because the callback may return an empty object.
 */
const instances = defineInstancesFunction(
    scorms,
    'scorms',
    {
        introfiles: list(file).optional(),
        packagesize: int().optional(),
        packageurl: text().optional(),
        version: text().optional(),
        maxgrade: float().optional(),
        grademethod: int().optional(),
        whatgrade: int().optional(),
        maxattempt: int().optional(),
        forcecompleted: bool().optional(),
        forcenewattempt: int().optional(),
        lastattemptlock: bool().optional(),
        displayattemptstatus: int().optional(),
        displaycoursestructure: bool().optional(),
        sha1hash: text().optional(),
        reference: text().optional(),
        protectpackagedownloads: bool().optional(),
        launch: int().optional(),
        skipview: int().optional(),
        hidebrowse: bool().optional(),
        hidetoc: int().optional(),
        auto: bool().optional(),
        popup: bool().optional(),
        timeopen: int().optional(),
        timeclose: int().optional(),
        scormtype: text().optional(),
        timemodified: int().optional(),
    },
    (scorm, call) => {
        // Size, URL and hash are all taken from this file, so without it there are no details,
        // even while the activity is open. That case gets no warning, as the warnings go by the
        // times alone. launch is the id of the first part that has something to launch; if there
        // is none, findIndex gives -1, which is the place of the first organization in
        // mod_scorm_get_scorm_scoes.
        const stored = findPackageFile(call.site, scorm);

        // Who can't open it learns its name, and why.
        return isClosed(scorm) || !stored
            ? {}
            : {
                  packagesize: getFileSize(stored),
                  packageurl: call.fileUrl(stored),
                  version: scorm.version ?? SCORM_VERSION,
                  maxgrade: scorm.grade ?? 100,
                  grademethod: scorm.grademethod ?? SCORM_GRADE_METHODS.HIGHEST,
                  whatgrade: scorm.whatgrade ?? SCORM_COUNTED_ATTEMPTS.HIGHEST,
                  maxattempt: scorm.maxattempt ?? 0,
                  forcecompleted: !!scorm.forcecompleted,
                  forcenewattempt: scorm.forcenewattempt ?? SCORM_FORCED_ATTEMPTS.NEVER,
                  lastattemptlock: !!scorm.lastattemptlock,
                  displayattemptstatus: 1,
                  displaycoursestructure: scorm.displaycoursestructure ?? true,
                  sha1hash: createHash('sha1').update(readContent(stored)).digest('hex'),
                  reference: scorm.reference,
                  protectpackagedownloads: false,
                  launch: getPartId(
                      scorm,
                      scorm.parts.findIndex(({ launch }) => launch),
                  ),
                  skipview: scorm.skipview ?? SCORM_SKIP_VIEW.NEVER,
                  hidebrowse: !!scorm.hidebrowse,
                  hidetoc: 0,
                  auto: !!scorm.auto,
                  popup: false,
                  timeopen: scorm.timeopen ?? 0,
                  timeclose: scorm.timeclose ?? 0,
                  scormtype: 'local',
                  timemodified: scorm.timemodified ?? 0,
              };
    },
);

/**
 * Parameters and answer stay those of the listing, and just run is replaced.
 */
export default {
    ...instances,
    async run(parameters, call) {
        // The ids are enough here: the times are read from the stored activities, since the entry
        // of a closed one doesn't have them. The warnings set below take the place of those in
        // this answer.
        const answer = (await instances.run(parameters, call)) as { scorms: { id: number }[]; warnings: Warning[] };

        return {
            ...answer,
            warnings: answer.scorms
                .filter(({ id }) => isClosed(call.site.rows(scorms).get(id)))
                .map(({ id }) => ({
                    item: 'scorm',
                    itemid: id,
                    warningcode: '1',
                    message: 'Sorry, this activity is not open now.',
                })),
        };
    },
} satisfies SiteFunction;
