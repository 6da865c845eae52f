/*
 * Sums up the caller's private files: how many there are and how much space they use.
 */
import { files } from '../content/files';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPrivateArea, getUsedSpace } from '../kit/private-files';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: {
        filecount: int(),
        foldercount: int(),
        filesize: int(),
        filesizewithoutreferences: int(),
        warnings: warnings(),
    },
    run({ userid }, { site, user }) {
        // An id of 0 stands for the caller, whose own id is accepted as well.
        if (userid && userid !== user.id) {
            throw noPermission('See the files of others');
        }

        const own = site.rows(files).where(getPrivateArea(user));
        const size = getUsedSpace(site, user);

        // Both sizes are the same figure, as files kept by reference are not told apart here.
        return {
            filecount: own.length,
            foldercount: new Set(own.map(({ filepath }) => filepath)).size - 1,
            filesize: size,
            filesizewithoutreferences: size,
            warnings: [],
        };
    },
});
