/*
 * Works out the download status of sections, asks before large downloads and runs them. State is
 * written into the section records, so screens that hold the same record follow along. A download
 * first sends the user's own work, then reads the status, then fetches what is missing or
 * outdated, while files from the summary are queued beside it. The entry for all sections is no
 * real section: it is left out of each calculation and gets the combined status of the others.
 * After a download the status is read again, also when it failed.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreCourseProvider } from '../course';
import {
    CoreCourseModulePrefetchDelegate,
    type ModulesStatusSummary,
    type PrefetchProgress,
} from '../module-prefetch-delegate';
import type { CourseSectionRecord } from '../types';

/** Bytes of files from which on a question names their size, although the data of activities comes on top. */
const MEANINGFUL_SIZE = 1024 * 1024;

/** How far a section's download is, for the screens that show it. Changed in place. */
export interface SectionDownloadState {
    /**
     * Undefined until the status was first worked out.
     */
    downloadStatus?: DownloadStatus;
    canCheckUpdates?: boolean;
    /**
     * Set while a download runs and also by the status calculation, which may find one that was
     * started elsewhere.
     */
    isDownloading?: boolean;

    /** The status is being worked out. */
    isCalculating?: boolean;

    /** Modules that the running download has finished, and how many it has. */
    count?: number;
    /**
     * More than 0 only while progress is shown. prefetchSingleSection takes such a value as a sign
     * that a download is running already.
     */
    total?: number;
}

export type SectionWithDownload = CourseSectionRecord & SectionDownloadState;

export async function calculateSectionStatus(
    section: SectionWithDownload,
    courseId: number,
    refresh?: boolean,
    checkUpdates = true,
): Promise<{ statusData: ModulesStatusSummary; section: SectionWithDownload }> {
    // The entry for all sections has no status of its own to read; calculateSectionsStatus derives
    // it from the others.
    if (isAllSections(section)) {
        throw new CoreError('Invalid section');
    }

    const statusData = await CoreCourseModulePrefetchDelegate.getModulesStatus(
        section.modules,
        courseId,
        section.id,
        refresh,
        true,
        checkUpdates,
    );

    const downloadId = getSectionDownloadId(section);
    const isRunning = CoreCourseModulePrefetchDelegate.isBeingDownloaded(downloadId);
    // The download of the section as a whole outranks what its modules say one by one.
    if (isRunning) {
        statusData.status = CoreConstants.DOWNLOADING;
    }

    section.downloadStatus = statusData.status;
    section.canCheckUpdates = true;
    section.isDownloading = statusData.status === CoreConstants.DOWNLOADING;
    if (isRunning) {
        // Connects the running download to this record, which may be a fresh one after a reload
        // and not the one the download started with.
        CoreCourseModulePrefetchDelegate.setOnProgress(downloadId, showProgress(section));
    } else {
        // Even while a module of it is downloaded by itself.
        section.total = 0;
    }

    return { statusData, section };
}

export async function calculateSectionsStatus(
    sections: SectionWithDownload[],
    courseId: number,
    refresh?: boolean,
    checkUpdates = true,
): Promise<SectionWithDownload[]> {
    // Undefined if the list has no such entry; then the filter below keeps each section and no
    // combined status is stored.
    const allSections = sections.find(isAllSections);
    // The starting point for combining, and also the result if there are no other sections.
    let status = CoreConstants.NOT_DOWNLOADABLE as DownloadStatus;
    sections.forEach(section => (section.isCalculating = true));

    try {
        await Promise.all(
            sections
                .filter(section => section !== allSections)
                .map(async section => {
                    // The finally block takes each section out of the calculating state as soon as
                    // it is done, even if it failed, so quick ones don't wait for slow ones.
                    try {
                        const { statusData } = await calculateSectionStatus(section, courseId, refresh, checkUpdates);
                        // Read and written after the await with nothing in between, so sections
                        // that finish in any order don't overwrite each other's contribution.
                        status = CoreFilepool.determinePackagesStatus(status, statusData.status);
                    } finally {
                        section.isCalculating = false;
                    }
                }),
        );

        // Reached only when each section succeeded, so a partial combination is never shown as the
        // status of the whole.
        if (allSections) {
            allSections.downloadStatus = status;
            allSections.canCheckUpdates = true;
            allSections.isDownloading = allSections.downloadStatus === CoreConstants.DOWNLOADING;
        }
    } finally {
        if (allSections) {
            allSections.isCalculating = false;
        }
    }

    return sections;
}

export async function confirmDownloadSizeSection(
    courseId: number,
    section?: CourseSectionRecord,
    sections?: CourseSectionRecord[],
    alwaysConfirm?: boolean,
): Promise<void> {
    // The entry for all sections counts as "not single", and then the list of sections is
    // required.
    const isSingle = !!section && !isAllSections(section);
    if (!isSingle && !sections) {
        throw new CoreError('Either section or list of sections needs to be supplied.');
    }

    const measured = isSingle ? [section] : (sections ?? []).filter(other => !isAllSections(other));
    const sizes = await Promise.all(
        measured.map(({ modules }) => CoreCourseModulePrefetchDelegate.getDownloadSize(modules, courseId)),
    );

    // Nobody knows the size of the files in a text.
    const hasEmbeddedFiles = measured.some(
        ({ summary }) => CoreFilepool.extractDownloadableFilesFromHtml(summary).length > 0,
    );
    // Sums what is known. Two sections of 300 KB and 900 KB give 1200 KB, even if a part of either
    // could not be measured.
    const size = sizes.reduce((sum, { size }) => sum + size, 0);
    // The size is complete only if each section says so and no summary holds files, because those
    // are not part of the sum.
    const total = !hasEmbeddedFiles && sizes.every(({ total }) => total);
    const hasData = measured
        .flatMap(({ modules }) => modules)
        .some(({ modname }) => CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(modname)?.hasData);
    // With activities that bring data, 300 KB of files is too little to name and asks with the
    // "unknown" text, while 5 MB is named as a partial size. Exactly 1 MB already counts as
    // meaningful.
    const estimate = size < MEANINGFUL_SIZE ? 'core.confirmdownloadunknown' : 'core.confirmdownloadsizepartial';
    // Without such data, or with a size of 0, no own message is given.
    const message = hasData && size > 0 ? estimate : undefined;

    // The size is passed as total whenever a message was chosen, because that message already says
    // that the number is not the full amount.
    await CoreDomUtils.confirmDownloadSize(
        { size, total: total || !!message },
        message,
        undefined,
        undefined,
        undefined,
        alwaysConfirm,
    );
}

/** Downloads a section, or with the entry for all sections each of them. */
export async function prefetchSection(
    section: SectionWithDownload,
    courseId: number,
    sections?: SectionWithDownload[],
): Promise<void> {
    // Taken before any wait, so that a later notice can tell whether the user is still in the same
    // account.
    const siteId = CoreSites.getCurrentSiteId();
    if (!isAllSections(section)) {
        try {
            await prefetchSingleSectionIfNeeded(section, courseId);
        } finally {
            // Not awaited, so an open notice doesn't hold up the new status. Its own failures are
            // ignored.
            void ignoreErrors(nameLeftOut([section], courseId, siteId));
            // In the finally block, so that the status is right after a failed download as well.
            // The error still reaches the caller afterwards.
            await calculateSectionStatus(section, courseId, false, false);
        }

        return;
    }

    if (!sections) {
        throw new CoreError('List of sections is required when downloading all sections.');
    }

    let status = CoreConstants.NOT_DOWNLOADABLE as DownloadStatus;
    section.isDownloading = true;

    try {
        await allPromises(
            sections
                .filter(other => !isAllSections(other))
                .map(async other => {
                    try {
                        await prefetchSingleSectionIfNeeded(other, courseId);
                    } finally {
                        // Runs after a failed section too, so its real status enters the
                        // combination and not the one from before.
                        const { statusData } = await calculateSectionStatus(other, courseId, false, false);
                        status = CoreFilepool.determinePackagesStatus(status, statusData.status);
                    }
                }),
        );

        // Skipped if a section failed, in which case the entry keeps its earlier status while
        // isDownloading is still reset.
        section.downloadStatus = status;
        section.canCheckUpdates = true;
    } finally {
        section.isDownloading = false;
        void ignoreErrors(nameLeftOut(sections, courseId, siteId));
    }
}

/** Tells which activities of the sections have to be downloaded by themselves. */
async function nameLeftOut(sections: CourseSectionRecord[], courseId: number, siteId: string): Promise<void> {
    // Sections hidden by the course's number of sections are left out here because
    // prefetchSingleSectionIfNeeded doesn't download them either.
    const modules = sections
        .filter(section => !isAllSections(section) && !section.hiddenbynumsections)
        .flatMap(section => section.modules);
    const names = await Promise.all(
        modules.map(async module => {
            const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);
            // Handlers without this method, modules without a handler and failed checks all count
            // as not left out.
            const isLeftOut = await ignoreErrors(handler?.needsOwnDownload?.(module, courseId), false);

            // A list of one name or none, so that flattening drops the modules that need no
            // mention.
            return isLeftOut ? [await getPlainName(module.name)] : [];
        }),
    );

    // Silent when offline or after a change of account, where the names would belong to a course
    // the user is no longer looking at.
    if (names.flat().length && CoreNetwork.isOnline() && siteId === CoreSites.getCurrentSiteId()) {
        await CoreDomUtils.showAlert(
            Translate.instant('core.notdownloaded'),
            Translate.instant('core.course.owndownloadsinfo', {
                names: CoreTextUtils.escapeHTML(names.flat().join(', ')),
            }),
        );
    }
}

export async function prefetchSingleSectionIfNeeded(section: SectionWithDownload, courseId: number): Promise<void> {
    if (isAllSections(section) || section.hiddenbynumsections) {
        return;
    }

    section.isDownloading = true;

    try {
        // The summary's files are an extra: their failure is ignored, while a failure of the
        // modules rejects the call.
        await allPromises([
            syncModulesAndPrefetchSection(section, courseId),
            ignoreErrors(prefetchSummaryFiles(section, courseId)),
        ]);
    } finally {
        section.isDownloading = false;
    }
}

/** Sends the user's stored work first: a download shows what the site has. */
export async function syncModulesAndPrefetchSection(section: SectionWithDownload, courseId: number): Promise<void> {
    const siteId = CoreSites.getCurrentSiteId();
    // Comes before the status is read, because sending work can change what the site has and so
    // make a stored copy outdated.
    await CoreCourseModulePrefetchDelegate.syncModules(section.modules, courseId);

    const status = await CoreCourseModulePrefetchDelegate.getModulesStatus(section.modules, courseId, section.id);
    // Sending and reading take time. If the account has changed meanwhile, the download would go
    // to the wrong one, so it is cancelled.
    if (siteId !== CoreSites.getCurrentSiteId()) {
        throw new CoreCanceledError();
    }
    // Nothing is left to fetch in these two states; in the others the status also carries the
    // lists of modules to fetch.
    if (status.status !== CoreConstants.DOWNLOADED && status.status !== CoreConstants.NOT_DOWNLOADABLE) {
        await prefetchSingleSection(section, status, courseId);
    }
}

export async function prefetchSingleSection(
    section: SectionWithDownload,
    status: ModulesStatusSummary,
    courseId: number,
): Promise<void> {
    // With a total, a download is shown already.
    if (isAllSections(section) || section.total) {
        return;
    }

    // Modules that are being downloaded already are included, so the progress of the section
    // counts them as well.
    const modules = [
        ...status[CoreConstants.OUTDATED],
        ...status[CoreConstants.NOT_DOWNLOADED],
        ...status[CoreConstants.DOWNLOADING],
    ];
    section.isDownloading = true;

    // The id ties the download to the section, and calculateSectionStatus uses the same id to find
    // it again.
    await CoreCourseModulePrefetchDelegate.prefetchModules(
        getSectionDownloadId(section),
        modules,
        courseId,
        showProgress(section),
    );
}

/**
 * Section 12 gives "Section-12". Starting a download and looking for it must both use this
 * function, or a running one goes unnoticed.
 */
export function getSectionDownloadId(section: Pick<CourseSectionRecord, 'id'>): string {
    return `Section-${section.id}`;
}

function isAllSections({ id }: Pick<CourseSectionRecord, 'id'>): boolean {
    return id === CoreCourseProvider.ALL_SECTIONS_ID;
}

/**
 * The returned function keeps the record and writes each step into it, so screens need no event of
 * their own.
 */
function showProgress(section: SectionWithDownload): (progress: PrefetchProgress) => void {
    return ({ count, total }) => {
        section.count = count;
        section.total = total;
    };
}

async function prefetchSummaryFiles({ summary }: CourseSectionRecord, courseId: number): Promise<void> {
    // Read once, so that the package status and the queued files belong to the same site.
    const siteId = CoreSites.getCurrentSiteId();
    const files = CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(summary);
    if (!files.length) {
        return;
    }

    // An activity that goes from the device leaves the pictures that they share.
    await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADED, CoreCourseProvider.COMPONENT, courseId);
    // Queued under the course itself and not under an activity, the same component and id as the
    // status stored above.
    await CoreFilepool.addFilesToQueue(siteId, files, CoreCourseProvider.COMPONENT, courseId);
}
