/**
 * Root of the app's errors.
 *
 * Builds shorten the names of classes, so each class writes its own in `name`.
 */
export class CoreError extends Error {
    override name = 'CoreError';
}
