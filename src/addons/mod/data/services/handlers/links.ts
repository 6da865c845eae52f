import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';

type LinkParams = Record<string, string>;

interface Target {
    dataId: number;
    entryId: number;
    course: number;
    cmId: number;
    siteId?: string;
}

/** Does what a link to a database's entry is for. */
class DatabaseLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = 'CoreCourseModuleDelegate_AddonModData';

    /** These links name the database as well, whose own page would open otherwise. */
    override priority = 50;

    /** @param act What happens when somebody opens such a link. */
    constructor(
        override name: string,
        override pattern: RegExp,
        private readonly act: (target: Target, params: LinkParams) => Promise<unknown>,
    ) {
        super();
    }

    override getActions(_siteIds: string[], _url: string, params: LinkParams): ContentLinkAction[] {
        return [{ action: siteId => this.open(params, siteId) }];
    }

    override async isEnabled(_siteId: string, _url: string, params: LinkParams): Promise<boolean> {
        return (params['d'] ?? params['id']) !== undefined;
    }

    private async open(params: LinkParams, siteId?: string): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();
        let target: Target;

        try {
            const { AddonModDataHelper } = await import('../entries');
            const place = await AddonModDataHelper.findActivity(params, siteId);
            const entryId = Number(params['rid'] ?? params['approve'] ?? params['disapprove'] ?? params['delete'] ?? 0);
            target = { ...place, entryId, siteId };
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);

            return;
        } finally {
            await modal.dismiss();
        }

        await this.act(target, params);
    }
}

const openPage =
    (path: string) =>
    ({ cmId, course, entryId, siteId }: Target, { group }: LinkParams): Promise<unknown> =>
        CoreNavigator.navigateToSitePath(['mod_data', course, cmId, path, entryId || ''].filter(Boolean).join('/'), {
            params: group ? { group: Number(group) } : {},
            siteId,
        });

export const DATA_LINK_HANDLERS = [
    new DatabaseLinkHandler('AddonModDataShowLinkHandler', /\/mod\/data\/view\.php.*[&?]rid=-?\d+/, openPage('')),
    new DatabaseLinkHandler('AddonModDataEditLinkHandler', /\/mod\/data\/edit\.php.*[&?](d|id)=\d+/, openPage('edit')),
    new DatabaseLinkHandler(
        'AddonModDataApproveLinkHandler',
        /\/mod\/data\/view\.php.*[&?](approve|disapprove)=\d+/,
        async ({ course, dataId, entryId, siteId }, params) => {
            // Somebody else wrote the link.
            await CoreDomUtils.showConfirm(Translate.instant('addon.mod_data.confirmapproval'));
            const { AddonModDataHelper } = await import('../entries');

            await AddonModDataHelper.approveOrDisapproveEntry(
                { course, id: dataId },
                entryId,
                'approve' in params,
                siteId,
            );
        },
    ),
    new DatabaseLinkHandler(
        'AddonModDataDeleteLinkHandler',
        /\/mod\/data\/view\.php.*[&?]delete=\d+/,
        async ({ course, dataId, entryId, siteId }) => {
            const { AddonModDataHelper } = await import('../entries');

            await AddonModDataHelper.deleteEntry({ course, id: dataId }, entryId, siteId);
        },
    ),
];
