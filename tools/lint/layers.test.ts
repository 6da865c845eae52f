/*
 * Runs the `layers` rule on one-line programs made from two tables, one for static imports and one
 * for `import()`. Each entry becomes a test whose file name places it in a layer, and its optional
 * message id decides whether it must pass or fail. The files needn't exist, since the rule looks
 * at paths alone.
 */
import { RuleTester } from 'eslint';
import { join } from 'node:path';
import { describe, it } from 'node:test';
import { ROOT } from '../files';
import { layers } from './layers.js';

/** An import in a file, and what is wrong with it. */
const CASES: [file: string, source: string, message?: string][] = [
    ['core/services/ws.ts', '@core/singletons/url'],
    ['core/services/ws.ts', './ws/rest'],
    ['core/services/ws.ts', '@core/components/loading/loading', 'direction'],
    ['core/singletons/url.ts', '../services/ws', 'direction'],
    ['core/classes/errors/error.ts', '@core/singletons/text'],
    ['core/classes/errors/error.ts', '@core/classes/cache', 'direction'],
    ['core/components/loading/loading.ts', '@core/features/filter/services/filter'],
    ['core/components/loading/loading.ts', '@core/features/course/services/course', 'direction'],
    ['core/features/course/services/course.ts', '@core/features/user/services/user'],
    ['core/features/course/services/course.ts', '@core/features/user/pages/about/about', 'private'],
    ['core/features/course/services/course.ts', '@core/features/course/pages/index/index'],
    ['core/features/course/services/course.ts', '@addons/mod/quiz/services/quiz', 'direction'],
    ['core/features/course/services/course.ts', '@core/features/emulator/services/zip', 'platform'],
    ['addons/mod/quiz/services/quiz.ts', '@core/features/course/classes/main-activity-component'],
    ['addons/mod/quiz/services/quiz.ts', '@addons/mod/lesson/services/database/lesson', 'private'],
    ['app/app.config.ts', '@core/features/emulator/emulator.start'],
    ['core/novelties/new.ts', '@core/singletons/url', 'unknown'],
];

/** What is loaded later, with `import()`. */
const LATE_CASES: typeof CASES = [
    ['core/services/ws.ts', './ws/rest'],
    ['core/services/utils/dom.ts', '@core/components/password-modal/password-modal'],
    ['core/services/ws.ts', '@core/components/loading/loading', 'late'],
    ['core/features/user/user.feature.ts', './pages/about/about'],
    ['core/features/user/services/user.ts', '@addons/mod/quiz/services/quiz', 'late'],
];

/**
 * The rule measures paths from `src`, hence the full file name. From core/singletons/url.ts,
 * '../services/ws' resolves to core/services/ws, which that layer doesn't list, so "direction" is
 * expected. One entry in `errors` also means exactly one report.
 */
const toTest = ([file, source, messageId]: (typeof CASES)[number], isLate = false) => ({
    name: `${file} ${isLate ? 'loads' : 'imports'} ${source}`,
    filename: join(ROOT, 'src', file),
    code: isLate ? `import('${source}');` : `import { x } from '${source}';`,
    errors: messageId ? [{ messageId }] : [],
});
/**
 * The arrow function matters: a bare `map(toTest)` would pass the index as `isLate` and turn all
 * entries but the first into `import()`.
 */
const tests = [...CASES.map(entry => toTest(entry)), ...LATE_CASES.map(entry => toTest(entry, true))];

// ESLint's tester takes these from globals unless they are set, and node:test defines no globals.
// It has to happen before `run`.
Object.assign(RuleTester, { describe, it });

// An invalid case needs a non-empty `errors`, so its length sorts the tests, and valid ones go
// without the key.
new RuleTester().run('layers', layers, {
    valid: tests.filter(({ errors }) => !errors.length).map(({ errors: _, ...test }) => test),
    invalid: tests.filter(({ errors }) => errors.length),
});
