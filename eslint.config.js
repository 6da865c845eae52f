/*
 * Sets what lint asks of the code, as a list of entries that each hold for the files their
 * patterns match. A file takes part in every entry that matches it, and where two of them set the
 * same rule, the later one counts with all its options. So the order goes from wide to narrow:
 * TypeScript in general, then the app under src, then exceptions for index files, tests and test
 * helpers. HTML templates have an entry of their own.
 */
import js from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import ts from 'typescript-eslint';
import { layers } from './tools/lint/layers.js';

const IONIC = ['@ionic/angular', '@ionic/angular/standalone', '@ionic/angular/lazy'].map(name => ({
    name,
    message: 'It brings all of Ionic to the first page. Import the piece by its own entry: "@ionic/angular/ion-item".',
}));

/**
 * Only the bare name is matched; a deeper path such as "dayjs/plugin/utc" is another name to the
 * rule.
 */
const DATES = {
    name: 'dayjs',
    message: 'Import it from "@core/utils/dates", where it speaks the language of the app.',
};

/**
 * The rules about promises need types, so a linted TypeScript file must belong to one of the three
 * tsconfig projects, or parsing it fails. Disable comments that no longer silence anything are
 * errors too. `== null` stays allowed, as the short test for null and undefined together. Inline
 * templates are cut out of components by the processor and then checked as HTML. The last selector
 * catches a lone call: (click)="save()" on an ion-button is refused, but (click)="open = true" is
 * not, since its handler is no call.
 */
export default defineConfig(
    globalIgnores(['dist/', 'generated/', 'test-results/', '.angular/']),
    { linterOptions: { reportUnusedDisableDirectives: 'error' } },
    {
        files: ['**/*.ts'],
        extends: [js.configs.recommended, ts.configs.recommended],
        languageOptions: {
            parserOptions: {
                project: ['tsconfig.spec.json', 'tsconfig.worker.json', 'tsconfig.node.json'],
                tsconfigRootDir: import.meta.dirname,
            },
        },
        rules: {
            'no-control-regex': 'off',
            eqeqeq: ['error', 'always', { null: 'ignore' }],
            'no-restricted-syntax': [
                'error',
                {
                    selector: 'MemberExpression[object.property.name="constructor"][property.name="name"]',
                    message: 'Builds shorten class names. Write the name as a text.',
                },
                {
                    // Those of links have parameters, and run when one is tapped.
                    selector: 'MethodDefinition[key.name="isEnabled"][value.params.length=0] ImportExpression',
                    message:
                        'Each start of an account asks this, and would wait for the code. Ask the site in a small function, such as addons/blog/enabled.ts.',
                },
            ],
            '@typescript-eslint/await-thenable': 'error',
            '@typescript-eslint/no-floating-promises': 'error',
            '@typescript-eslint/no-for-in-array': 'error',
            '@typescript-eslint/no-implied-eval': 'error',
            '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
            '@typescript-eslint/no-unused-vars': ['error', { ignoreRestSiblings: true, argsIgnorePattern: '^_' }],
            '@typescript-eslint/return-await': ['error', 'error-handling-correctness-only'],
        },
    },
    {
        files: ['src/**/*.ts'],
        extends: [angular.configs.tsRecommended],
        processor: angular.processInlineTemplates,
        plugins: { project: { rules: { layers } } },
        rules: {
            'no-console': 'error',
            'no-restricted-imports': ['error', { paths: [...IONIC, DATES] }],
            'project/layers': 'error',
            // Templates that sites send use the components too, by the names that they have always had.
            '@angular-eslint/no-output-native': 'off',
            '@angular-eslint/no-output-on-prefix': 'off',
        },
    },
    {
        files: ['src/**/index.ts'],
        rules: {
            'no-restricted-syntax': [
                'error',
                {
                    selector: 'ExportAllDeclaration, ExportNamedDeclaration[source]',
                    message: 'A file that re-exports its folder makes every importer load all of it.',
                },
            ],
        },
    },
    {
        files: ['src/**/*.spec.ts', 'src/testing/**/*.ts'],
        rules: { 'project/layers': 'off' },
    },
    {
        // The test runner itself waits for these.
        files: ['{demo-site,tools}/**/*.test.ts'],
        rules: { '@typescript-eslint/no-floating-promises': 'off' },
    },
    {
        files: ['src/**/*.html'],
        extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
        rules: {
            'no-restricted-syntax': [
                'error',
                {
                    selector:
                        ':matches(Element[name=/^ion-(button|item|card|chip|fab-button)$/] > BoundEvent[name="click"], Element[name="form"] > BoundEvent[name="ngSubmit"])[handler.ast.type="Call"]',
                    message:
                        'Write [core-action]="() => save()". It keeps a second tap from doing the same again, and shows what goes wrong.',
                },
            ],
        },
    },
);
