import { CoreBytesToSizePipe } from './bytes-to-size';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CorePlainNamePipe } from './plain-name';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';
import { CoreToLocaleStringPipe } from './to-locale-string';

/** All pipes, for `imports`. */
export const CorePipesModule = [
    CoreBytesToSizePipe,
    CoreCreateLinksPipe,
    CoreDurationPipe,
    CoreFormatDatePipe,
    CoreNoTagsPipe,
    CorePlainNamePipe,
    CoreSecondsToHMSPipe,
    CoreTimeAgoPipe,
    CoreToLocaleStringPipe,
] as const;
