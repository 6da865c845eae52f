import { dirname, join, relative, sep } from 'node:path';

const ROOT = join(import.meta.dirname, '../..');

/** What has no state and imports nothing but itself. */
const GROUND = ['core/constants', 'core/site-protocol', 'core/singletons', 'core/utils', 'core/classes/errors'];
const SERVICES = [...GROUND, 'core/native', 'core/classes', 'core/services'];
const KIT = [
    ...SERVICES,
    'core/components',
    'core/directives',
    'core/pipes',
    'core/shared.module',
    'theme',
    // No text of a site can be shown without them.
    'core/features/filter/services',
    'core/features/contentlinks/services',
];

/**
 * The layers of the app and what each may import, its own files always included. The first match holds. Type-only
 * imports are free.
 */
const LAYERS = [
    ['core/site-protocol', []],
    ['core/constants', GROUND],
    ['core/singletons', GROUND],
    ['core/utils', GROUND],
    ['core/classes/errors', GROUND],
    ['core/native', GROUND],
    ['core/classes', SERVICES],
    ['core/services', SERVICES],
    ['core/components', KIT],
    ['core/directives', KIT],
    ['core/pipes', KIT],
    ['core/shared.module', KIT],
    // What sites bring along extends add-ons, too. Nobody imports it but by `import()`, or for its types and its loading.
    ['core/features/siteplugins', ['core', 'addons']],
    ['core/features', [...KIT, 'core/guards']],
    ['core/guards', [...KIT, 'core/features']],
    ['core/initializers', [...KIT, 'core/features']],
    ['addons', ['core']],
];

/** They put everything together. */
const FREE = ['app', 'main', 'testing'];

/**
 * What a layer loads with `import()` from above itself, once somebody needs it. Better ways are a handler that the upper layer
 * registers, or a token that it provides.
 */
const LATE = [
    ['core/singletons', 'core/services'],
    // Dialogs that services open.
    ['core/classes/outbox', 'core/components/newer-version'],
    ['core/classes/page-loads-manager', 'core/components/refresh-button-modal'],
    ['core/services', 'core/components/bs-tooltip'],
    ['core/services', 'core/components/password-modal'],
    ['core/services', 'core/components/sheet-modal'],
    ['core/services', 'core/features/viewer/components'],
    ['core/directives/swipe-navigation', 'core/features/usertours'],
    // Links to the site, wherever they come from.
    ['core/services', 'core/features/contentlinks/services'],
    ['core/singletons/window', 'core/features/contentlinks/services'],
    // Names in two languages, before any filter is there.
    ['core/services/lang', 'addons/filter'],
    ['core/services/groups', 'core/features/courses/services'],
    ['core/features/course', 'addons/blog/enabled'],
    ['core/features/courses', 'addons/coursecompletion/services'],
    ['core/features/sitehome', 'addons/mod/forum/services'],
];

/** What a feature keeps to itself. Others use its services, components and base classes. */
const PRIVATE = /^(pages|services\/database)\/|\.(start|feature)$/;

/** @type {import('eslint').Rule.RuleModule} */
export const layers = {
    meta: {
        type: 'problem',
        schema: [],
        messages: {
            direction: '{{from}} may not import {{to}} (docs/architecture.md, "Layers").',
            unknown: 'No layer holds this file. Move it, or add the layer in tools/lint/layers.js.',
            late: '{{from}} may not load {{to}}, not even later. What belongs above should register itself.',
            private: 'This belongs to the feature {{feature}} alone: use its services and components.',
            platform: 'Callers use core/native and never know which platform stands behind it.',
        },
    },
    create(context) {
        const file = toPath(context.filename);
        if (FREE.some(layer => isIn(file, layer))) {
            return {};
        }

        const [from, allowed] = LAYERS.find(([layer]) => isIn(file, layer)) ?? [];

        if (!from) {
            return { Program: node => context.report({ node, messageId: 'unknown' }) };
        }

        const mayImport = target => isIn(target, from) || allowed.some(layer => isIn(target, layer));

        function checkLater(node) {
            const target = node.source.type === 'Literal' && resolve(node.source.value, context.filename);

            if (
                target &&
                !mayImport(target) &&
                !LATE.some(([layer, upper]) => isIn(file, layer) && isIn(target, upper))
            ) {
                context.report({ node, messageId: 'late', data: { from, to: target } });
            }
        }

        function check(node) {
            const target = node.source && !isTypeOnly(node) && resolve(node.source.value, context.filename);

            if (!target) {
                return;
            }
            if (!mayImport(target)) {
                const to = LAYERS.find(([layer]) => isIn(target, layer))?.[0] ?? target;

                context.report({ node, messageId: 'direction', data: { from, to } });

                return;
            }

            const feature = getFeature(target);

            if (!feature || feature === getFeature(file)) {
                return;
            }
            if (feature === 'core/features/emulator') {
                context.report({ node, messageId: 'platform' });
            } else if (PRIVATE.test(target.slice(feature.length + 1))) {
                context.report({ node, messageId: 'private', data: { feature } });
            }
        }

        return {
            ImportDeclaration: check,
            ExportNamedDeclaration: check,
            ExportAllDeclaration: check,
            ImportExpression: checkLater,
        };
    },
};

/** The path of a file from `src`, without its extension. */
function toPath(file) {
    return relative(join(ROOT, 'src'), file).split(sep).join('/').replace(/\.ts$/, '');
}

function resolve(source, file) {
    if (source.startsWith('.')) {
        // Packaged data belongs to no layer.
        return source.endsWith('.json') ? undefined : toPath(join(dirname(file), source));
    }

    return /^@(core|addons)\//.test(source) ? source.slice(1) : undefined;
}

function isIn(path, layer) {
    return path === layer || path.startsWith(`${layer}/`);
}

/** The folder of the feature that a file belongs to: "core/features/login", "addons/mod/choice". */
function getFeature(path) {
    return /^(core\/features\/[^/]+|addons\/(mod|block|filter|qtype|qbehaviour)\/[^/]+|addons\/[^/]+)\//.exec(
        path,
    )?.[1];
}

function isTypeOnly(node) {
    return (
        node.importKind === 'type' ||
        node.exportKind === 'type' ||
        (node.specifiers?.length > 0 && node.specifiers.every(({ importKind }) => importKind === 'type'))
    );
}
