/*
 * Compares the file pool with a plain loop that fetches a file, writes it and only then goes on to
 * the next. Both sides handle the same number of copies of one document, told apart by a query
 * parameter. A counter shared by all rounds supplies these numbers, so no address is used twice.
 */
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';

const FILES = 200;

/** A document of 23 kB of the demo site. */
const DOCUMENT = '/webservice/pluginfile.php/2018001/mod_resource/content/0/Carbon%20in%20the%20mud.pdf';

/**
 * Also numbers the written files. The first round takes 1 to 200 for the pool, 201 to 400 for the
 * loop's addresses and 401 to 600 for its file names.
 */
let copies = 0;

/** Addresses that are all new to the pool. */
const getUrls = (siteUrl: string): string[] =>
    Array.from({ length: FILES }, () => `${siteUrl}${DOCUMENT}?copy=${++copies}`);

const benchmarks: Benchmark[] = [
    {
        name: '200 files of 23 kB: through the pool of files / fetched and written one after another',
        limit: 1.5,
        async measure() {
            const site = await signIn();
            const siteId = site.getId();

            const ratio = await compare(
                () =>
                    CoreFilepool.addFilesToQueue(
                        siteId,
                        getUrls(site.getURL()).map(fileurl => ({ fileurl })),
                        'benchmark',
                    ),
                async () => {
                    // The addresses are complete before the loop starts, so the counter can go on
                    // inside it without repeating one.
                    for (const url of getUrls(site.getURL())) {
                        const response = await fetch(await site.checkAndFixPluginfileURL(url));
                        await CoreFile.writeFile(`${CoreFileProvider.TMPFOLDER}/${++copies}`, await response.blob());
                    }
                },
            );
            // Runs after the last round, since the component name covers the files of all rounds
            // at once.
            await CoreFilepool.removeFilesByComponent(siteId, 'benchmark');

            return ratio;
        },
    },
];

export default benchmarks;
