import { Pipe, type PipeTransform } from '@angular/core';

/** An address outside tags and outside links. Marks at the end of a sentence are no part of it. */
const BARE_URL = /\b(?:https?|ftp):\/\/[-A-Z0-9+&@#/%?=~_|!:,.;]*[-A-Z0-9+&@#/%=~_|](?![^<]*>)(?![^<>]*<\/)/gi;

/** Makes links of the addresses in a text. */
@Pipe({ name: 'coreCreateLinks' })
export class CoreCreateLinksPipe implements PipeTransform {
    transform(text: string): string {
        return typeof text === 'string' ? text.replace(BARE_URL, url => `<a href="${url}">${url}</a>`) : text;
    }
}
