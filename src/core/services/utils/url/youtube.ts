import { CoreUrl } from '@core/singletons/url';
import { decodeHTML } from '../text/html';
import { addParamsToUrl } from './parameters';

const HOSTS = /^(?:[\w-]+\.)*(?:youtube\.com|youtube-nocookie\.com|youtu\.be)$/i;

const VIDEO = /^.*(?:youtu\.be\/|v\/|u\/\w\/|embed\/|watch\?v=|&v=)([^#&?]*)/;

/** The player's address for a YouTube video, or nothing for any other address. */
export function getYoutubeEmbedUrl(url?: string): string | undefined {
    const address = decodeHTML(url ?? '');
    const id = VIDEO.exec(address)?.[1];

    if (id?.length !== 11 || !HOSTS.test(CoreUrl.parse(address)?.domain ?? '')) {
        return;
    }

    return addParamsToUrl(`https://www.youtube.com/embed/${id}`, {
        list: /[?&]list=([^#&?]+)/.exec(address)?.[1],
        start: getStart(address),
    });
}

/** In seconds. */
function getStart(url: string): number | undefined {
    const start = /[?&]start=(\d+)/.exec(url);
    if (start) {
        return Number(start[1]);
    }

    // Without letters, as in "t=90", it is seconds.
    const time = /[?&]t=(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s?)?/.exec(url);
    const [hours, minutes, seconds] = time?.slice(1).map(part => Number(part ?? 0)) ?? [];

    return time ? hours * 3600 + minutes * 60 + seconds : undefined;
}
