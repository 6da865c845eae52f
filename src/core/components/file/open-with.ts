import { CoreFileHelper } from '@core/services/file-helper';
import { CorePlatform } from '@core/services/platform';
import { OpenFileAction, type OpenFileOptions } from '@core/services/utils/utils/files';

/** A second way to open a file. */
export interface OpenWithButton {
    icon: string;
    label: string;
    options: OpenFileOptions;
}

/** Only iOS has two ways: directly, and with an app that the user picks. The button offers the one that isn't the default. */
export function getOpenWithButton(): OpenWithButton | undefined {
    if (!CorePlatform.isIOS()) {
        return undefined;
    }

    return CoreFileHelper.defaultIsOpenWithPicker()
        ? { icon: 'fas-file', label: 'core.openfile', options: { iOSOpenFileAction: OpenFileAction.OPEN } }
        : {
              icon: 'fas-share-from-square',
              label: 'core.openwith',
              options: { iOSOpenFileAction: OpenFileAction.OPEN_WITH },
          };
}
