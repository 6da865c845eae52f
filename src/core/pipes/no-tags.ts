import { Pipe, type PipeTransform } from '@angular/core';

/** Leaves out the tags of a text. */
@Pipe({ name: 'coreNoTags' })
export class CoreNoTagsPipe implements PipeTransform {
    transform(text: string): string {
        return typeof text === 'string' ? text.replace(/<[^>]+>/g, '') : text;
    }
}
