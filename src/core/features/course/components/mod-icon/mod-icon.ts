import { booleanAttribute, Component, Input, type OnChanges } from '@angular/core';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreSites } from '@core/services/sites';

const FALLBACK_TYPE = 'external-tool';

/** The picture of an activity. */
@Component({
    selector: 'core-mod-icon',
    template: `
        @if (icon) {
            <img
                [src]="icon"
                [alt]="showAlt ? alt : ''"
                [attr.role]="showAlt ? null : 'presentation'"
                (error)="showFallback()"
            />
        }
    `,
    styleUrl: './mod-icon.scss',
    host: { '[class.core-mod-icon-shape]': 'isShape', '[class]': 'purpose ? "purpose-" + purpose : ""' },
})
export class CoreModIconComponent implements OnChanges {
    /** Name of the activity type. */
    @Input() modname = '';
    @Input() modicon?: string;
    @Input() componentId?: number;

    /** What the activity is called when its type has no name. */
    @Input() fallbackTranslation?: string;
    @Input({ transform: booleanAttribute }) showAlt = true;

    /** What people do in the activity: gives plain shapes a colour. */
    @Input() purpose?: string;

    protected icon = '';
    protected alt = '';
    protected isShape = false;

    async ngOnChanges(): Promise<void> {
        const { modname, modicon } = this;

        this.alt = modname ? CoreCourse.translateModuleName(modname, this.fallbackTranslation) : '';
        // Icons of the app have been chosen already.
        const icon = modicon?.startsWith('assets/')
            ? modicon
            : await CoreCourseModuleDelegate.getModuleIconSrc(modname, modicon);
        const isShape = await CoreCourseModuleDelegate.moduleIconIsShape(modname, modicon);

        if (modname === this.modname && modicon === this.modicon) {
            this.icon = icon;
            // The app's own are pictures. Sites send one-colour ones since 4.0, unless they say otherwise.
            this.isShape =
                !icon.startsWith('assets/') && (isShape ?? (this.isOfSite(icon) && !icon.includes('filtericon=0')));
        }
    }

    protected showFallback(): void {
        const fallback = CoreCourse.getModuleIconSrc(FALLBACK_TYPE);

        if (this.icon !== fallback) {
            this.icon = fallback;
            this.isShape = false;
        }
    }

    private isOfSite(icon: string): boolean {
        const site = CoreSites.getCurrentSite();

        return /^https?:/.test(icon) && !!site?.isVersionGreaterEqualThan('4.0') && icon.includes('monologo');
    }
}
