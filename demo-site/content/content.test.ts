/*
 * Checks the content of the demo sites through their web service calls. The first tests are made
 * in a loop, one for each pair of site and username, and go from a user's courses to the sections
 * and on to the files in them. The later ones ask for single courses by fixed ids and compare
 * names and counts, so they have to change together with the content. The last two read project
 * files by relative paths and need the project's root as the working directory.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import test from 'node:test';
import { SITES } from '../server';
import { useSite, type TestSite } from '../testing';

interface Module {
    id: number;
    name: string;
    modname: string;
    uservisible: boolean;
    availabilityinfo?: string;
    contents?: { fileurl: string; type: string }[];
}

interface Section {
    name: string;
    modules: Module[];
}

/**
 * The answer is cast and not checked, so a missing field shows only where a test reads it.
 */
const getContents = async (call: TestSite['call'], courseid: number): Promise<Section[]> =>
    (await call('core_course_get_contents', {
        courseid,
        'options[0][name]': 'includestealthmodules',
        'options[0][value]': 1,
    })) as unknown as Section[];

for (const [key, settings] of Object.entries(SITES)) {
    for (const username of ['student', 'teacher']) {
        // This is awaited before the test is registered: if it rejects, the module fails to load
        // and none of the tests further down are registered.
        const { site, token, call } = await useSite(username, settings);

        test(`everything in the ${key}'s courses can be read by the ${username}`, async () => {
            const userid = site.users.first({ username })!.id;
            const own = (await call('core_enrol_get_users_courses', { userid })) as unknown as { id: number }[];

            // Without this, an account with no courses would pass, as the loop below would have
            // nothing to do.
            assert.ok(own.length);

            for (const { id } of own) {
                const sections = await getContents(call, id);
                const files = sections
                    .flatMap(({ modules }) => modules)
                    .flatMap(({ contents = [] }) => contents)
                    .filter(({ type }) => type === 'file');

                assert.ok(sections.length, `course ${id}`);

                // At most 30 files of a course are asked for, and HEAD gets the status without the
                // body. The token is joined with an ampersand, so a fileurl has to bring a query
                // string already.
                for (const { fileurl } of files.slice(0, 30)) {
                    assert.equal((await fetch(`${fileurl}&token=${token}`, { method: 'HEAD' })).status, 200, fileurl);
                }
            }
        });
    }
}

test('students see what is open to them, teachers everything', async () => {
    const student = await useSite('student');
    const teacher = await useSite('teacher');
    const find = (sections: Section[], name: string): Module | undefined =>
        sections.flatMap(({ modules }) => modules).find(module => module.name === name);
    const forStudent = await getContents(student.call, 2);
    const forTeacher = await getContents(teacher.call, 2);
    const riddle = find(forStudent, 'The answer to the riddle');

    // A locked module stays in the student's list with the reason for the lock but without
    // contents, while the draft below is missing from that list altogether.
    assert.equal(riddle?.uservisible, false);
    assert.match(riddle?.availabilityinfo ?? '', /Why mud remembers/);
    assert.equal(riddle?.contents, undefined);
    assert.equal(find(forTeacher, 'The answer to the riddle')?.uservisible, true);
    assert.equal(find(forStudent, 'Draft: mosses'), undefined);
    assert.ok(find(forTeacher, 'Draft: mosses'));
    // Sections without a name are not counted for the student; the teacher gets exactly one more
    // than the rest.
    assert.equal(forTeacher.length, forStudent.filter(({ name }) => name).length + 1);
    assert.ok(forStudent.at(-1)?.modules.some(({ name }) => name === 'Map of the hides'));
});

test('one course is very long', async () => {
    const { call } = await useSite();
    const sections = await getContents(call, 6);

    // One general section and 40 habitats; 20 of these hold 13 modules and 20 hold 12, so 260 +
    // 240 = 500.
    assert.equal(sections.length, 41);
    assert.equal(sections.flatMap(({ modules }) => modules).length, 500);
});

test('texts come in the language asked for', async () => {
    const { call } = await useSite();
    const name = async (settings: object): Promise<string | undefined> =>
        (
            (await call('core_course_get_contents', { courseid: 7, ...settings })) as unknown as Section[]
        )[1].modules.find(({ modname }) => modname === 'page')?.name;

    // German is there, French is not and falls back to English, and without the filter the name
    // arrives raw, with both spans and their class.
    assert.equal(await name({ orvelawssettingfilter: 'true', orvelawssettinglang: 'de' }), 'Hallo sagen');
    assert.equal(await name({ orvelawssettingfilter: 'true', orvelawssettinglang: 'fr' }), 'Saying hello');
    assert.match((await name({})) ?? '', /multilang.*multilang/);
});

test('the update check finds what the teacher has changed', async () => {
    const { site, call } = await useSite();
    const check = async (): Promise<string[]> => {
        const { instances } = await call('core_course_check_updates', {
            courseid: 2,
            'tocheck[0][contextlevel]': 'module',
            'tocheck[0][id]': 16005,
            'tocheck[0][since]': Math.floor(Date.now() / 1000) - 60,
        });

        return (instances as { updates: { name: string }[] }[])[0].updates.map(update => update.name);
    };

    // This has to come before the POST: it proves that the two updates found afterwards come from
    // the change and not from the fresh site.
    assert.deepEqual(await check(), []);
    await fetch(`${site.url}/demo/changes`, { method: 'POST' });
    assert.deepEqual(await check(), ['configuration', 'contentfiles']);
});

test('the accounts that the app offers exist', async () => {
    const { post } = await useSite();
    const { config } = JSON.parse(readFileSync('src/assets/config.json', 'utf8'));

    for (const { username, password } of Object.values<Record<string, string>>(config.demo_sites)) {
        const { token } = await post('/login/token.php', { username, password, service: config.wsservice });

        assert.ok(token, username);
    }
});

test('the guide to plug-ins shows examples of this site as they are', () => {
    const folder = 'demo-site/content/plug-ins';
    const sources = readdirSync(folder).map(name => readFileSync(`${folder}/${name}`, 'utf8'));
    const guide = readFileSync('docs/plug-ins.md', 'utf8');
    const examples = [...guide.matchAll(/```ts\n(definePlugin\([^]*?)\n```/g)].map(([, example]) => example);

    // Guards against a pattern that matches nothing, with which the loop would pass without
    // comparing a single example.
    assert.ok(examples.length > 4);
    for (const example of examples) {
        assert.ok(
            sources.some(source => source.includes(example)),
            example,
        );
    }
});
