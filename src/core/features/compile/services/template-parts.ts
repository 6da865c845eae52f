/*
 * Gathers what a template compiled at run time can use. The fixed list below is imported together
 * with this code, while the parts of add-ons arrive through the OFFERED_PARTS token and are loaded
 * on demand. A call compares the template's text with the prefixes on offer, loads those that
 * occur in it and puts them behind the fixed list.
 */
import { CoreBlockComponentsModule } from '@core/features/block/components/components.module';
import { CoreCourseComponentsModule } from '@core/features/course/components/components.module';
import { CoreCourseDirectivesModule } from '@core/features/course/directives/directives.module';
import { CoreCoursesComponentsModule } from '@core/features/courses/components/components.module';
import { CoreEditorComponentsModule } from '@core/features/editor/components/components.module';
import { CoreQuestionComponentsModule } from '@core/features/question/components/components.module';
import { CoreSearchComponentsModule } from '@core/features/search/components/components.module';
import { CoreUserComponentsModule } from '@core/features/user/components/components.module';
import { CoreFeatures } from '@core/utils/feature';
import { CoreSharedModule } from '../../../shared.module';
import { CoreInlineDialogDirective } from '../directives/inline-dialog';
import { CoreItemLabelDirective } from '../directives/item-label';
import { CoreTranslateDirective } from '../directives/translate';
import { OFFERED_PARTS, type TemplateParts } from '../template-parts';
import { CONTROLS } from './controls';
import { FORM_PARTS } from './forms';

/**
 * The type allows lists within lists, so code that reads the result can't assume that each entry
 * is a class.
 */
const PARTS: TemplateParts = [
    FORM_PARTS,
    CONTROLS,
    CoreInlineDialogDirective,
    CoreItemLabelDirective,
    CoreTranslateDirective,
    CoreSharedModule,
    CoreCourseComponentsModule,
    CoreCoursesComponentsModule,
    CoreUserComponentsModule,
    CoreCourseDirectivesModule,
    CoreQuestionComponentsModule,
    CoreBlockComponentsModule,
    CoreEditorComponentsModule,
    CoreSearchComponentsModule,
];

/** What a template that is compiled while the app runs may use: all of the kit, and what features offer. */
export async function getTemplateParts(template: string): Promise<TemplateParts> {
    // A plain text search, not a parse: with the prefix "addon-mod-assign", a tag that merely
    // begins so is enough, and so is a mention in visible text.
    const offered = CoreFeatures.getProvided(OFFERED_PARTS).filter(({ prefix }) => template.includes(prefix));

    // Each loaded set becomes one nested entry: two matching offers give 14 + 2 = 16 entries. The
    // loads run side by side, and one that fails rejects the whole call.
    return [...PARTS, ...(await Promise.all(offered.map(parts => parts.load())))];
}
