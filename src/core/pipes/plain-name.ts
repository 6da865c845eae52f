import { ChangeDetectorRef, inject, Pipe, type PipeTransform } from '@angular/core';
import { getPlainName } from '@core/services/utils/text/plain-name';

/** A name that the site gives, as it is read out: without markup, and in one language. */
@Pipe({ name: 'corePlainName', pure: false })
export class CorePlainNamePipe implements PipeTransform {
    private readonly changeDetector = inject(ChangeDetectorRef);
    private name?: string | null;
    private plainName = '';

    transform(name?: string | null): string {
        if (name !== this.name) {
            this.name = name;
            this.plainName = '';
            void getPlainName(name ?? '').then(plainName => {
                if (name === this.name) {
                    this.plainName = plainName;
                    this.changeDetector.markForCheck();
                }
            });
        }

        return this.plainName;
    }
}
