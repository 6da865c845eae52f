/*
 * Compares showing an interactive content from its downloaded package with showing the site's own
 * player page for the same package in a bare iframe. Preparation finds the activity, its deployed
 * file and the player's address, and downloads the package before anything is timed. Both sides
 * are finished when their element has grown to a height that the content reaches only with its
 * picture.
 */
import { AddonModH5PActivity } from '../src/addons/mod/h5pactivity/services/h5pactivity';
import { downloadPackage } from '../src/addons/mod/h5pactivity/services/download-package';
import { CoreH5PIframeComponent } from '@core/features/h5p/components/h5p-iframe/h5p-iframe';
import { followHeight } from '@core/features/h5p/classes/frame-resizer';
import { CoreH5P } from '@core/features/h5p/services/h5p';
import { CoreFileHelper } from '@core/services/file-helper';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const COURSE = 2;

/** The demo site's content to which `tools/bench.ts` gives 30 libraries. */
const LARGE_CONTENT = 1;

/** Pixels that the content only has together with its picture. */
const HEIGHT = 1000;

/**
 * Height is the only sign used, so an element that never grows this far keeps the loop running.
 */
async function untilPictureShows(element: HTMLElement): Promise<void> {
    while (element.offsetHeight < HEIGHT) {
        await nextFrame();
    }
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored interactive content until its picture shows: 30 libraries / the same page from the site',
        limit: 1.5,
        async measure() {
            const site = await signIn();
            const activity = await AddonModH5PActivity.getActivityByField(COURSE, 'id', LARGE_CONTENT);
            const file = await AddonModH5PActivity.getDeployedFile(activity);
            const fileUrl = CoreFileHelper.getFileUrl(file);
            // Takes the first file of the package; an activity without one would throw here.
            const packageUrl = activity.package![0].fileurl!;
            const address = CoreH5P.calculateOnlinePlayerUrl(site.getURL(), packageUrl);
            // Has to be finished before the comparison, or the first rounds would include the
            // download.
            await downloadPackage(activity, file, site.getId());

            // Mounts the address in a frame as wide as the page, waits for the picture and removes
            // the frame, so that each round starts anew.
            const openPlain = async (url: string): Promise<void> => {
                const frame = document.createElement('iframe');
                frame.style.width = '100%';
                frame.src = url;
                document.body.append(frame);
                // An iframe doesn't adapt to its content by itself. At its default height of 150
                // pixels the wait below would never end.
                followHeight(frame);
                await untilPictureShows(frame);
                frame.remove();
            };
            // One opening through the login address, outside the timing. The rounds after it use
            // the plain address and so don't pay for the login.
            await openPlain(await site.getAutoLoginUrl(address, false));

            return compare(
                async () => {
                    const { element, remove } = show(CoreH5PIframeComponent, { fileUrl });
                    await untilPictureShows(element);
                    remove();
                },
                () => openPlain(address),
            );
        },
    },
];

export default benchmarks;
