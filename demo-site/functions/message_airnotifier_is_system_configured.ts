import { defineFunction } from '../kit/function';
import { int } from '../kit/types';

export default defineFunction({
    parameters: {},
    answer: int(),
    // The school has never got round to it, and its administrators are told so.
    run: (_parameters, { site }) => Number(site.settings.catalogue === 'college'),
});
