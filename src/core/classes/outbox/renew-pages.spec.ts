import { ReadingStrategy } from '../site/types';
import { renewPages } from './renew-pages';

const PAGE_SIZE = 2;

test.each([0, 1, 10, 23])('A list with %d cached pages stays complete after a new item was added', async count => {
    const items = Array.from({ length: count * PAGE_SIZE }, (_, index) => index);
    const onSite = ['new', ...items];
    const getPage = (list: unknown[], page: number): unknown[] => list.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE);
    const onDevice = Array.from({ length: count }, (_, page) => getPage(items, page));

    await renewPages(async (page, readingStrategy) => {
        if (readingStrategy === ReadingStrategy.RENEW && !(page in onDevice)) {
            throw new Error('It has no such page.');
        }
        onDevice[page] = getPage(onSite, page);

        return onDevice[page].length === PAGE_SIZE;
    });

    expect(onDevice.flat()).toEqual(count ? onSite : []);
});
