import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSites } from '@core/services/sites';
import { MODULE_NAMES } from '@core/site-protocol/modules';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isAllowedBySite } from '@core/utils/site-refusals';
import type { CourseModuleRecord, CourseSectionRecord, ModuleBasicInfo, ReadOptions } from '../types';
import { WholeCourse } from './whole-course';

interface BasicInfoAnswer {
    cm?: ModuleBasicInfo;
    warnings?: { warningcode: string; message: string }[];
}

/** Types that the app has icons of its own for. */
export const CORE_MODULES: readonly string[] = MODULE_NAMES;

const FROM_SITE: WSPreSets = { omitExpires: false, getFromCache: false, emergencyCache: false };

/** Puts in what the app needs to know of a module wherever it goes. */
export function addAdditionalModuleData(
    module: CourseModuleRecord,
    courseId: number,
    sectionId: number,
): CourseModuleRecord {
    return {
        ...module,
        course: courseId,
        section: sectionId,
        ...(module.completiondata
            ? {
                  completiondata: {
                      // Not all sites tell it with the state.
                      tracking: module.completion,
                      ...module.completiondata,
                      courseId,
                      cmid: module.id,
                  },
              }
            : undefined),
    };
}

export interface GetModuleOptions {
    moduleId: number;
    courseId: number;
    sectionId?: number;
    preferCache?: boolean;
    ignoreCache?: boolean;
    siteId?: string;

    /** Fetches all modules of this type at once. */
    modName?: string;

    /** Under which the answer is stored. */
    cacheKey: string;
}

/** What is being read. A course asks for all its links at once, and a copy of the whole answer for each would take long. */
const reads = new Map<string, Promise<CourseSectionRecord[]>>();

function readSections(
    site: CoreSite,
    data: Record<string, unknown>,
    preSets: WSPreSets,
): Promise<CourseSectionRecord[]> {
    const key = JSON.stringify([site.getId(), data, preSets]);
    const read =
        reads.get(key) ??
        site.read<CourseSectionRecord[]>('core_course_get_contents', data, preSets).finally(() => reads.delete(key));
    reads.set(key, read);

    return read;
}

export async function getModule(options: GetModuleOptions): Promise<CourseModuleRecord> {
    const { moduleId, courseId, sectionId, modName } = options;
    const site = await CoreSites.getSite(options.siteId);

    const preSets: WSPreSets = {
        omitExpires: options.preferCache,
        cacheKey: options.cacheKey,
        updateFrequency: CoreSite.FREQUENCY_RARELY,
        mayBeEmpty: async () => !(await isOnSite(moduleId, site)),
        ...(!options.preferCache && options.ignoreCache ? FROM_SITE : undefined),
    };
    const courseOptions = canRequestStealthModules(site) ? [{ name: 'includestealthmodules', value: true }] : [];
    const siteOptions = [
        ...courseOptions,
        modName ? { name: 'modname', value: modName } : { name: 'cmid', value: moduleId },
    ];

    const pick = (sections: CourseSectionRecord[]): CourseModuleRecord | undefined => {
        for (const section of sections) {
            const module = section.modules?.find(({ id }) => id === moduleId);
            if (module) {
                return addAdditionalModuleData(structuredClone(module), courseId, sectionId ?? section.id);
            }
        }

        return undefined;
    };
    const find = async (readPreSets: WSPreSets): Promise<CourseModuleRecord | undefined> =>
        pick(await readSections(site, { courseid: courseId, options: siteOptions }, readPreSets));
    const wholeCourse = new WholeCourse(site, { courseid: courseId, options: courseOptions });

    if (!modName && !options.preferCache && wholeCourse.noteRequest(moduleId)) {
        const answer = await ignoreErrors(wholeCourse.read());
        const module = answer && pick(answer.sections);
        if (module) {
            return { ...module, readTime: answer.time };
        }
    }

    let module: CourseModuleRecord | undefined;

    try {
        // What is stored of a whole type can be older than the module.
        module =
            (await find(preSets)) ??
            (modName && preSets.getFromCache !== false ? await find({ ...preSets, ...FROM_SITE }) : undefined);
    } catch (error) {
        module = options.ignoreCache ? undefined : pick((await ignoreErrors(wholeCourse.readStored())) ?? []);
        if (!module) {
            throw error;
        }
    }
    if (!module) {
        throw new CoreError(Translate.instant('core.course.modulenotfound'));
    }

    return module;
}

export async function getModuleBasicInfo(
    moduleId: number,
    cacheKey: string,
    options: ReadOptions,
): Promise<ModuleBasicInfo> {
    const site = await CoreSites.getSite(options.siteId);
    const { cm, warnings } = await site.read<BasicInfoAnswer>(
        'core_course_get_course_module',
        { cmid: moduleId },
        {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            typeExpected: 'record',
            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
        },
    );

    return readBasicInfo('core_course_get_course_module', cm, warnings);
}

export async function getModuleBasicInfoByInstance(
    instanceId: number,
    moduleName: string,
    cacheKey: string,
    options: ReadOptions,
): Promise<ModuleBasicInfo> {
    const site = await CoreSites.getSite(options.siteId);
    const { cm, warnings } = await site.read<BasicInfoAnswer>(
        'core_course_get_course_module_by_instance',
        { instance: instanceId, module: moduleName },
        {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            typeExpected: 'record',
            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
        },
    );

    return readBasicInfo('core_course_get_course_module_by_instance', cm, warnings);
}

/** Stealth modules can be opened but stand in no list. */
export function canRequestStealthModules(site: CoreSite): boolean {
    return site.isVersionGreaterEqualThan(['3.4.6', '3.5.3']);
}

export function getModuleIconSrc(moduleName: string, modicon?: string, mimetypeIcon = ''): string {
    if (mimetypeIcon) {
        return mimetypeIcon;
    }

    if (!CORE_MODULES.includes(moduleName)) {
        if (modicon) {
            return modicon;
        }

        moduleName = 'external-tool';
    }

    const folder = CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.0') ? 'mod' : 'mod_legacy';

    return `assets/img/${folder}/${moduleName}.svg`;
}

function isOnSite(moduleId: number, site: CoreSite): Promise<boolean> {
    const preSets: WSPreSets = { ...FROM_SITE, saveToCache: false, typeExpected: 'record' };

    return isAllowedBySite(site.read('core_course_get_course_module', { cmid: moduleId }, preSets));
}

function readBasicInfo(
    functionName: string,
    cm?: ModuleBasicInfo,
    warnings?: BasicInfoAnswer['warnings'],
): ModuleBasicInfo {
    if (warnings?.length) {
        throw new CoreWSError(warnings[0]);
    }
    if (!cm) {
        throw new CoreInternalError(`WS ${functionName} failed`);
    }

    return cm;
}
