const ROWS = 40;

/**
 * How much of a long list is drawn: all of it at once would hold up who opens it.
 *
 *     @for (file of files.slice(0, rows.count); track file.fileurl) { … }
 *     <core-infinite-loading [enabled]="rows.count < files.length" (action)="rows.showMore($event)" />
 */
export class CoreShownRows {
    count = ROWS;

    showMore(complete: () => void): void {
        this.count += ROWS;
        complete();
    }
}
