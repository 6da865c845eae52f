/*
 * Tells whether the site checks the age of digital consent, which it does when the setting is "1".
 */
import { definePublicFunction } from '../kit/function';
import { getSiteConfig } from '../kit/site-config';
import { bool } from '../kit/types';

export default definePublicFunction({
    parameters: {},
    answer: { status: bool() },
    run: (_, { site }) => ({ status: getSiteConfig(site).agedigitalconsentverification === '1' }),
});
