/*
 * Runs the import rule on one-line files, each holding a single import, and checks whether the
 * rule accepts it or reports it. The table gives the importing path, the import and, where one is
 * expected, the message id; its rows are split by that id into passing and failing cases for
 * ESLint's rule tester.
 */
import { RuleTester } from 'eslint';
import { join } from 'node:path';
import { describe, it } from 'node:test';
import { ROOT } from '../files';
import { rooms } from './rooms.js';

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
];

/**
 * The second parameter is the code to lint, so this can't be handed to map directly: the index of
 * the row would take the place of the import statement.
 */
const toTest = ([file, source]: (typeof CASES)[number], code = `import { x } from '${source}';`) => ({
    name: `${file} imports ${source}`,
    filename: join(ROOT, 'src', file),
    code,
});

// Must come before the run below, which registers its cases through these two functions, so that
// each becomes a named test of Node's runner.
Object.assign(RuleTester, { describe, it });

// The added case loads with import() what a row of the table may not import statically from the
// same file, and passes.
new RuleTester().run('rooms', rooms, {
    valid: [
        ...CASES.filter(([, , message]) => !message).map(entry => toTest(entry)),
        { ...toTest(['core/services/ws.ts', 'lazily']), code: "import('@core/components/loading/loading');" },
    ],
    invalid: CASES.filter(([, , message]) => message).map(entry => ({
        ...toTest(entry),
        errors: [{ messageId: entry[2] }],
    })),
});
