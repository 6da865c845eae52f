import type { PluginFileHandler } from '@core/services/plugin-file-delegate';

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
        return fileArea === 'content' ? new RegExp(`/${this.component}/content/([0-9]+)/`) : undefined;
    }

    getComponentRevisionReplace(): string {
        return `/${this.component}/content/0/`;
    }
}
