import { CoreConstants } from '@core/constants';
import { CoreXAPIOffline } from '@core/features/xapi/services/xapi-offline';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { FilepoolOnProgress } from '@core/services/filepool/downloads';
import { H5P_TRACK_COMPONENT } from '@core/site-protocol/h5p';
import { ignoreErrors } from '@core/utils/promises';
import { H5PACTIVITY_COMPONENT } from '../component';
import type { H5PActivityRecord } from './types';

/** Brings the package of an activity onto the device, unless it is there. Joins a download that is under way. */
export async function downloadPackage(
    { context, coursemodule }: H5PActivityRecord,
    file: RemoteFileInfo,
    siteId: string,
    onProgress?: FilepoolOnProgress,
): Promise<void> {
    const url = CoreFileHelper.getFileUrl(file);
    const state = await CoreFilepool.getFileStateByUrl(siteId, url, file.timemodified);

    if (state === CoreConstants.NOT_DOWNLOADED || state === CoreConstants.OUTDATED) {
        // Another content begins anew. One that was only taken off the device isn't another.
        const end = state === CoreConstants.OUTDATED ? undefined : (file.timemodified ?? 0) * 1000;
        await ignoreErrors(CoreXAPIOffline.deleteStates(H5P_TRACK_COMPONENT, context, siteId, end));
    }
    await CoreFilepool.downloadUrl(
        siteId,
        url,
        false,
        H5PACTIVITY_COMPONENT,
        coursemodule,
        file.timemodified,
        onProgress,
    );
}
