import { CoreDirectivesRegistry } from '../singletons/directives-registry';

/** Waits until all that an element shows has loaded. What is in tabs that nobody has opened may never load. */
export async function waitLoadingsDone(root: Element): Promise<void> {
    await CoreDirectivesRegistry.waitDirectivesReady(
        root,
        'core-loading:not(core-tab:not(.selected) *, .ion-page-hidden *)',
    );
}
