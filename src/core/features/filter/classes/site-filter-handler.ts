import { CoreFilterDefaultHandler } from '../services/handlers/default-filter';

/** Base for filters whose work the site has done when a text arrives. */
export class CoreFilterSiteHandler extends CoreFilterDefaultHandler {
    override shouldBeApplied(): boolean {
        return false;
    }
}
