import type { PluginFileHandler } from '@core/services/plugin-file-delegate';

/** Where files have a revision. Packages are kept as they were uploaded, too. */
const AREAS = ['content', 'backup'];

/** Finds the revision in the addresses of an activity type's content, which is part of their path. */
export class CoreCourseContentFileHandler implements PluginFileHandler {
    /** @param component As written in the addresses, such as "mod_page". */
    constructor(
        public name: string,
        public component: string,
    ) {}

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getComponentRevisionRegExp([, , fileArea]: string[]): RegExp | undefined {
        return AREAS.includes(fileArea) ? new RegExp(`/${this.component}/${fileArea}/([0-9]+)/`) : undefined;
    }

    getComponentRevisionReplace([, , fileArea]: string[]): string {
        return `/${this.component}/${fileArea}/0/`;
    }
}
