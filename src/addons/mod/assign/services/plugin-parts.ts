import type { RemoteFileInfo } from '@core/services/file-helper';
import { Translate } from '@core/singletons/translate';
import type { AssignPluginRecord } from './types';

/** @param kind Which language keys it has, such as "submission". */
export function getAssignPluginName(kind: 'submission' | 'feedback', { type, name }: AssignPluginRecord): string {
    const key = `addon.mod_assign_${kind}_${type}.pluginname`;
    const translated = Translate.instant(key);

    return translated === key ? name || '' : translated;
}

/** The files that the site has of it. */
export function getAssignPluginFiles({ fileareas = [] }: AssignPluginRecord): RemoteFileInfo[] {
    return fileareas
        .flatMap(({ files = [] }) => files)
        .map(file => ({ ...file, filename: file.filename || file.filepath?.split(/[\\/]/).pop() }));
}
