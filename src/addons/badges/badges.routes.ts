/*
 * Routes of the list of badges and of a single badge, arranged by the size of the screen.
 */
import type { Route, Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreScreen } from '@core/services/screen';
import { conditionalRoutes } from '@core/utils/routes';

/**
 * Shared by both arrangements below, so that a change to it reaches tablets and phones alike.
 */
const badge: Route = {
    path: ':badgeHash',
    loadComponent: async () => (await import('./pages/issued-badge/issued-badge')).AddonBadgesIssuedBadgePage,
};

/**
 * On a tablet the badge is a child of the list and opens inside it; on a phone it is a sibling and
 * takes its place.
 */
export const AddonBadgesLazyModule: Routes = [
    {
        path: '',
        ...renewedPageRoute(
            ['courseId', 'userId'],
            async () => (await import('./pages/user-badges/user-badges')).AddonBadgesUserBadgesPage,
        ),
        children: conditionalRoutes([badge], () => CoreScreen.isTablet),
    },
    ...conditionalRoutes([badge], () => CoreScreen.isMobile),
];
