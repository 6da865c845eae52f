import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type FileItem } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { valueIsFileEntry } from '@core/utils/values';
import { FIELD_TYPES, getChosenHtml } from './field-types';
import type { DatabaseEntryContent, DatabaseField } from './types';

const escape = (text: string): string => CoreTextUtils.escapeHTML(text);

/** What an entry shows of a field. A list has hundreds of them: as markup they take a fraction of the time of components. */
export function getContentHtml(field: DatabaseField, content: DatabaseEntryContent): string {
    const chosen = getChosenHtml(field, content);
    if (chosen) {
        return chosen.join('<br>');
    }

    switch (field.type) {
        case 'picture':
            return content.files
                .slice(0, 1)
                .map(file => getPicture(file, content.content1 ?? ''))
                .join('');
        case 'url':
            return content.content ? getLink(field, content) : '';
        default:
            return escape(FIELD_TYPES[field.type]?.describe?.(content) ?? content.content ?? '');
    }
}

function getPicture(file: FileItem, altText: string): string {
    const url = valueIsFileEntry(file) ? CoreFile.convertFileSrc(file.toURL()) : CoreFileHelper.getFileUrl(file);

    return `<img src="${escape(url)}" alt="${escape(altText)}">`;
}

/** Some fields show each link under the same words. */
function getLink({ param1, param2 }: DatabaseField, { content, content1 }: DatabaseEntryContent): string {
    const address = content ?? '';
    // Sites accept addresses without their beginning, which may name a port.
    const url = /^https?:/i.test(address) ? address : `https://${address.replace(/^[\w+.-]+:(?!\d)/, '')}`;
    const text = param1 === '1' ? param2 || content1 : '';

    return `<a href="${escape(url)}">${escape(text || address)}</a>`;
}
