/*
 * Answers the course feature's questions about a format from the plug-in's declaration. Settings
 * left out count as true, and the component is loaded only if the declaration names a method.
 */
import type { Type } from '@angular/core';
import type { FormatTypeHandler } from '@core/features/course/services/format-delegate';
import type { PluginHandlerDeclaration } from '../../services/types';
import { CoreSitePluginsBaseHandler } from './base-handler';

export class CoreSitePluginsCourseFormatHandler extends CoreSitePluginsBaseHandler implements FormatTypeHandler {
    constructor(
        name: string,
        readonly format: string,
        private readonly handlerSchema: PluginHandlerDeclaration,
    ) {
        super(name);
    }

    canViewAllSections(): boolean {
        // `??` replaces only null and undefined, so a declared false or 0 stays false.
        return !!(this.handlerSchema.canviewallsections ?? true);
    }

    displayCourseIndex(): boolean {
        // The section selector's setting counts only if the index has none: an unset index with a
        // selector of false gives false.
        return !!(this.handlerSchema.displaycourseindex ?? this.handlerSchema.displaysectionselector ?? true);
    }

    /** Without a method the course looks as usual. */
    async getCourseFormatComponent(): Promise<Type<object> | undefined> {
        return this.handlerSchema.method
            ? (await import('../../components/course-format/course-format')).CoreSitePluginsCourseFormatComponent
            : undefined;
    }
}
