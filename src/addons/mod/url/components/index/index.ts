/*
 * Loads a link activity and works out how its page presents the address. fetchContent reads the
 * activity's record and its contents, then returns a function that puts the result into the
 * fields. Normally that goes through showLink, which chooses between embedded HTML, a frame and a
 * plain address. If one of those reads fails, the course's own data for the module supplies a
 * description and an address instead. go opens whatever address was stored last.
 */
import { Component } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { isShownBeside } from '@core/features/course/display-options';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { AddonModUrlModuleHandler } from '../../services/handlers/module';
import { AddonModUrl, type UrlRecord } from '../../services/url';
import { AddonModUrlHelper } from '../../services/url-helper';

/** Shows where a link leads: in the page, in a frame, or by its address and a button that opens it. */
@Component({
    selector: 'addon-mod-url-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatTextDirective,
        CoreIframeComponent,
        CoreLoadingComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModUrlIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModUrl;

    /**
     * The handler's logView checks completion itself once the view has been logged, so a second
     * check after logging isn't needed.
     */
    protected override checkCompletionAfterLog = false;
    protected url?: string;
    protected shouldIframe = false;

    /** The picture, film or sound that the address leads to. */
    protected embeddedHtml = '';

    protected async go(): Promise<void> {
        // Logging isn't awaited, so a slow network can't hold up the opening of the address.
        void this.logActivity();
        if (this.url) {
            await AddonModUrlHelper.open(this.url);
        }
    }

    /**
     * Everything is read before a field changes. The returned function runs after this method has
     * ended, so an error inside showLink doesn't lead to the fallback in the catch block.
     */
    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        try {
            const record = await AddonModUrl.getActivity(this.courseId, this.module.id);
            // The address with the parameters that the teacher has chosen.
            const [content] = await CoreCourse.getModuleContents(
                this.module,
                undefined,
                undefined,
                false,
                refresh,
                undefined,
                'url',
            );
            const name = await getPlainName(record.name);

            // With an empty list of contents the address is undefined, and go then opens nothing.
            return () => this.showLink(record, name, content?.fileurl);
        } catch {
            const module = await CoreCourse.getModule(
                this.module.id,
                this.courseId,
                undefined,
                false,
                false,
                undefined,
                'url',
            );
            // Only a missing list counts as a failure. An empty one passes, and leaves the page
            // with a description but no address.
            if (!module.contents) {
                throw new CoreError('No contents found in module.');
            }

            return () => {
                this.description = module.description;
                this.url = module.contents?.[0]?.fileurl;
                this.dataRetrieved.emit(module);
            };
        }
    }

    protected override async logActivity(): Promise<void> {
        await AddonModUrlModuleHandler.logView(this.module);
    }

    private showLink(record: UrlRecord, plainName: string, url?: string): void {
        const { name, intro, externalurl, displayoptions } = record;
        // The way to display is judged by the address as typed, while the one shown and opened is
        // the address with its parameters. For example, an EMBED link to tides.pdf comes back as
        // DOWNLOAD, so it gets neither embedded HTML nor a frame.
        const display = AddonModUrl.getFinalDisplayType(record);
        const mimetype = CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.guessExtensionFromUrl(externalurl));

        this.description = intro;
        this.displayDescription = isShownBeside(displayoptions, 'printintro');
        this.url = url || undefined;
        // Must be set before shouldIframe, which reads it to see whether an EMBED link still needs
        // a frame.
        this.embeddedHtml =
            url && display === CoreConstants.RESOURCELIB_DISPLAY_EMBED
                ? CoreMimetypeUtils.getEmbeddedHtml({ filename: plainName, fileurl: url, mimetype }, url, plainName)
                : '';
        // What is to be part of the page, and is no picture, film or sound, needs a frame.
        this.shouldIframe =
            display === CoreConstants.RESOURCELIB_DISPLAY_FRAME ||
            (display === CoreConstants.RESOURCELIB_DISPLAY_EMBED && !this.embeddedHtml);
        this.dataRetrieved.emit({ name });
    }
}
