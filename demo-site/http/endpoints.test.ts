/*
 * Tests the endpoints over HTTP: tokens, calls, batches, files, uploads, signing in and faults.
 * All tests but the last share one site and one student's token, so what a test changes is still
 * there for the next one, and their order matters. A test that changes a setting or switches on a
 * lasting fault has to undo that before it ends.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import test from 'node:test';
import { SITES } from '../server';
import { useSite } from '../testing';

const { site, token, post, call } = await useSite();
const SERVICE = 'orvela_mobile_app';

const signIn = (username: string, password: string, service = SERVICE) =>
    post('/login/token.php', { username, password, service });

test('gives tokens to those who may have them', async () => {
    const { token: given, privatetoken } = await signIn('student', 'learn');

    // Signing in again has to give the token that useSite already got, not a new one.
    assert.equal(given, token);
    assert.ok(privatetoken);

    // The first three cases share a code, so the answer doesn't tell a wrong password from an
    // unknown or suspended account.
    const refused = {
        'wrong password': [await signIn('student', 'wrong'), 'invalidlogin'],
        'nobody of that name': [await signIn('nobody', 'learn'), 'invalidlogin'],
        suspended: [await signIn('suspended', 'learn'), 'invalidlogin'],
        'not confirmed': [await signIn('unconfirmed', 'learn'), 'usernotconfirmed'],
        'must change the password': [await signIn('newcomer', 'learn'), 'forcepasswordchangenotice'],
        'another service': [await signIn('student', 'learn', 'other'), 'servicenotavailable'],
    } as const;

    for (const [why, [answer, errorcode]] of Object.entries(refused)) {
        assert.equal(answer.errorcode, errorcode, why);
        assert.equal(answer.token, undefined, why);
    }
});

test('refuses calls that do not fit the declaration', async () => {
    // Each case has a name, parameters, the error code and a pattern for the debug information.
    // /^$/ demands that there is none, as a missing one is read as an empty string below. The last
    // two differ in the course alone: 9 is closed to the student, while 999 isn't found.
    const cases = [
        ['no_such_function', {}, 'invalidrecord', /^$/],
        ['core_course_view_course', {}, 'invalidparameter', /Missing required key.*courseid/],
        ['core_course_view_course', { courseid: 'two' }, 'invalidparameter', /courseid.*whole number/],
        ['core_course_view_course', { courseid: 2, section: 1 }, 'invalidparameter', /Unexpected keys \(section\)/],
        ['core_course_get_contents', { courseid: 2, options: 'all' }, 'invalidparameter', /options.*arrays/],
        [
            'core_course_get_contents',
            { courseid: 2, 'options[0][name]': 'modname' },
            'invalidparameter',
            /options\[0\]\.value/,
        ],
        ['core_course_view_course', { courseid: 9 }, 'requireloginerror', /^$/],
        ['core_course_view_course', { courseid: 999 }, 'invalidrecord', /^$/],
    ] as const;

    for (const [name, parameters, errorcode, debuginfo] of cases) {
        const answer = await call(name, parameters);

        assert.equal(answer.errorcode, errorcode, `${name} ${JSON.stringify(parameters)}`);
        assert.match(answer.debuginfo ?? '', debuginfo);
    }

    // Sent with `post` to carry a token that nobody was given.
    const stranger = await post('/webservice/rest/server.php?orvelawsrestformat=json', {
        wsfunction: 'core_webservice_get_site_info',
        wstoken: 'guess',
    });
    assert.equal(stranger.errorcode, 'invalidtoken');
});

test('runs a batch as far as the first call that it refuses', async () => {
    // The second request has a course id that isn't a number; the third is there to show that
    // nothing after it is run.
    const requests = [
        ['core_course_view_course', { courseid: 2 }],
        ['core_course_view_course', { courseid: 'two' }],
        ['core_course_get_categories', { addsubcategories: '0' }],
    ] as const;
    // Writes the list as flat keys: the first request gives `requests[0][function]` and
    // `requests[0][arguments]`, the latter as JSON text.
    const { responses } = await call(
        'tool_mobile_call_external_functions',
        Object.fromEntries(
            requests.flatMap(([name, parameters], index) => [
                [`requests[${index}][function]`, name],
                [`requests[${index}][arguments]`, JSON.stringify(parameters)],
            ]),
        ),
    );
    const [first, second, ...others] = responses as { error: boolean; data: string; exception: string }[];

    // Data and exception are JSON inside JSON, so they need a second parse.
    assert.deepEqual(JSON.parse(first.data), { status: true, warnings: [] });
    assert.equal(JSON.parse(second.exception).errorcode, 'invalidparameter');
    assert.deepEqual(others, []);
});

test('answers ajax calls without a session only where that is allowed', async () => {
    // Sends a single call without a cookie and gives its single answer back.
    const ajax = async (methodname: string, script = 'service-nologin.php') => {
        const response = await fetch(`${site.url}/lib/ajax/${script}?info=${methodname}&lang=en`, {
            method: 'POST',
            body: JSON.stringify([{ index: 0, methodname, args: {} }]),
        });

        return (await response.json())[0];
    };

    assert.equal((await ajax('tool_mobile_get_public_config')).data.httpswwwroot, site.url);
    assert.equal((await ajax('tool_mobile_get_public_config', 'service.php')).error, false);
    assert.equal((await ajax('core_webservice_get_site_info')).exception.errorcode, 'servicerequireslogin');
    // This error shows that the call got past the check for a login and failed only on its empty
    // arguments.
    assert.equal((await ajax('core_auth_request_password_reset')).exception.errorcode, 'invalidparameter');
});

test('sends files, and parts of them, to those who may read them', async () => {
    const path = '2018001/mod_resource/content/0/Carbon%20in%20the%20mud.pdf';
    // The same file is read in two ways: here with the token in the query, further down with an
    // access key in the path.
    const whole = await fetch(`${site.url}/webservice/pluginfile.php/${path}?token=${token}&offline=1`);
    const bytes = Buffer.from(await whole.arrayBuffer());

    assert.equal(whole.headers.get('Content-Type'), 'application/pdf');
    assert.equal(whole.headers.get('Access-Control-Allow-Origin'), '*');
    assert.equal(bytes.subarray(0, 5).toString(), '%PDF-');

    const key = site.sessions.getAccessKey(site.users.get(2));
    // Both ends of a range count, so 0-3 is four bytes, whereas subarray(0, 4) excludes its end.
    // `-6` asks for the last six bytes. A range that starts at the length begins just past the
    // last byte, hence 416 and no content.
    const ranges = [
        ['bytes=0-3', 206, bytes.subarray(0, 4)],
        ['bytes=10-', 206, bytes.subarray(10)],
        ['bytes=-6', 206, bytes.subarray(-6)],
        [`bytes=${bytes.length}-`, 416, Buffer.alloc(0)],
    ] as const;

    for (const [Range, status, expected] of ranges) {
        const part = await fetch(`${site.url}/tokenpluginfile.php/${key}/${path}`, { headers: { Range } });

        assert.equal(part.status, status, Range);
        assert.deepEqual(Buffer.from(await part.arrayBuffer()), expected, Range);
    }

    // HEAD brings no body but still has to tell the full length.
    const head = await fetch(`${site.url}/tokenpluginfile.php/${key}/${path}`, { method: 'HEAD' });
    assert.equal(head.headers.get('Content-Length'), String(bytes.length));

    const status = async (address: string) => (await fetch(site.url + address)).status;
    // A wrong key and no key at all are both 403; 404 is for a caller with a valid token whose
    // file doesn't exist.
    assert.equal(await status(`/tokenpluginfile.php/wrong/${path}`), 403);
    assert.equal(await status(`/pluginfile.php/${path}`), 403);
    assert.equal(
        await status(`/webservice/pluginfile.php/2018001/mod_resource/content/0/none.pdf?token=${token}`),
        404,
    );
});

test('keeps uploads in the draft area of their owner', async () => {
    // No Content-Type is set, because fetch has to write it itself with the boundary of the form.
    const send = async (name: string, itemid: number, content = 'Dear diary') => {
        const form = new FormData();
        form.set('token', token);
        form.set('itemid', String(itemid));
        form.set('file', new File([content], name));

        return (await fetch(`${site.url}/webservice/upload.php`, { method: 'POST', body: form })).json();
    };
    // A successful upload answers with a list and a refused one with a single object, so the
    // refusals below use `send`.
    const upload = async (name: string, itemid: number) => (await send(name, itemid))[0];
    // The item id 0 asks for a new draft area. The id that comes back puts the next two files into
    // the same one, where the second 'b.txt' clashes with the first; another 0 opens another area.
    const { itemid } = await upload('Übung 1.txt', 0);
    const second = await upload('b.txt', itemid);
    const twice = await upload('b.txt', itemid);
    const other = await upload('b.txt', 0);

    assert.equal(second.itemid, itemid);
    assert.equal(twice.error, 'fileexist');
    assert.notEqual(other.itemid, itemid);
    // Refused in spite of the capitals in the ending.
    assert.equal((await send('game.EXE', itemid)).errorcode, 'invalidfiletype');

    // 'Dear diary' has 10 bytes, so 11 of them make 110 and exceed the limit of 100. The limit is
    // deleted afterwards as later tests use the same site.
    site.config.maxbytes = '100';
    assert.equal((await send('long.txt', itemid, 'Dear diary'.repeat(11))).errorcode, 'maxbytes');
    delete site.config.maxbytes;

    // The name has a space and a letter outside ASCII, so it has to be encoded, and the download
    // shows that it survived the upload.
    const address = `${site.url}/webservice/pluginfile.php/3000002/user/draft/${itemid}/${encodeURIComponent('Übung 1.txt')}`;
    // The token of another user is valid in itself, so the 403 below comes from whose draft it is.
    const teacher = site.sessions.getToken(site.users.get(3));

    assert.equal(await (await fetch(`${address}?token=${token}`)).text(), 'Dear diary');
    assert.equal((await fetch(`${address}?token=${teacher}`)).status, 403);
});

test('signs a browser in once with a key, and hands the token to the app', async () => {
    const privatetoken = site.sessions.getPrivateToken(site.users.get(2));
    const { key, autologinurl } = await call('tool_mobile_get_autologin_key', { privatetoken });
    const launch = `${site.url}/admin/tool/mobile/launch.php?service=${SERVICE}&passport=12.5&urlscheme=myapp`;
    // Redirects aren't followed, so that the address and the cookie of the answer itself can be
    // read.
    const open = (urltogo: string) =>
        fetch(`${autologinurl}?userid=2&key=${key}&urltogo=${encodeURIComponent(urltogo)}`, { redirect: 'manual' });
    const first = await open(launch);

    assert.equal(first.headers.get('Location'), launch);
    // The same key again: the first use has spent it.
    assert.equal((await open(launch)).status, 403);

    // Sends back only the name and value of the cookie, as what follows the first semicolon is
    // meant for the browser.
    const page = await fetch(launch, { headers: { Cookie: first.headers.get('Set-Cookie')!.split(';')[0] } });
    // The page writes '=' as an HTML entity, which has to be turned back before the Base64 is
    // decoded.
    const payload = /myapp:\/\/token=([^"]+)"/.exec(await page.text())![1].replaceAll('&#61;', '=');

    // Three parts joined by ':::': the MD5 hash of the site's address followed by the passport,
    // here 12.5, then the token and the private token.
    assert.deepEqual(Buffer.from(payload, 'base64').toString().split(':::'), [
        createHash('md5').update(`${site.url}12.5`).digest('hex'),
        token,
        privatetoken,
    ]);
});

test('fails on purpose', async () => {
    const name = 'core_completion_update_activity_completion_status_manually';
    const tick = (completed: number) => call(name, { cmid: 18002, completed });
    // Asks another function than the one with the fault, so the fault doesn't get in the way of
    // looking.
    const isTicked = async () => {
        const { statuses } = await call('core_completion_get_activities_completion_status', { courseid: 2, userid: 2 });

        return (statuses as { cmid: number; state: number }[]).find(({ cmid }) => cmid === 18002)!.state === 1;
    };

    // Cut before the work, the call fails and the tick isn't stored; cut after it, as below, the
    // call fails just the same, but the tick is there. With `times` at 1 the fault is used up by
    // that call.
    site.faults.set(name, { cut: 'before', times: 1 });
    await assert.rejects(tick(1));
    assert.equal(await isTicked(), false);

    site.faults.set(name, { cut: 'after', times: 1 });
    await assert.rejects(tick(1));
    assert.equal(await isTicked(), true);

    // Without `times` this fault stays on for all functions until the reset below.
    site.faults.set('*', { errorcode: 'sitemaintenance' });
    assert.equal((await tick(0)).errorcode, 'sitemaintenance');

    // The fault for everything is still on, so the 503 below also shows that a fault for one
    // function goes before it.
    await fetch(`${site.url}/demo/faults`, {
        method: 'POST',
        body: JSON.stringify({ name, status: 503, headers: { 'Retry-After': '2' } }),
    });
    const response = await fetch(
        `${site.url}/webservice/rest/server.php?orvelawsrestformat=json&wsfunction=${name}&wstoken=${token}`,
    );
    assert.equal(response.status, 503);
    assert.equal(response.headers.get('Retry-After'), '2');

    // Takes away both faults and the tick; without it the tests below would fail on the
    // maintenance error.
    await fetch(`${site.url}/demo/reset`, { method: 'POST' });
    assert.equal(await isTicked(), false);
});

test('leaves out all that may be missing', async () => {
    const getFirst = async () => {
        const sections = await call('core_course_get_contents', { courseid: 2 });

        return (sections as unknown as { modules: { name: string; url?: string }[] }[])[0].modules[0];
    };
    const { name, url } = await getFirst();
    // The address has to be there normally, or its absence further down would prove nothing.
    assert.ok(url);

    site.faults.set('core_course_get_contents', { bare: true, times: 1 });
    const bare = await getFirst();
    assert.equal(bare.name, name);
    assert.equal('url' in bare, false);
});

test('completes an activity by looking at it, and opens what waits for that', async () => {
    // Asks for one module and gives whether the user can open it and its completion state, which
    // is undefined if there is no completion data, as for 16004.
    const getState = async (cmid: number) => {
        const sections = await call('core_course_get_contents', {
            courseid: 2,
            'options[0][name]': 'cmid',
            'options[0][value]': cmid,
        });

        return (sections as unknown as { modules: { uservisible: boolean; completiondata?: { state: number } }[] }[])
            .flatMap(({ modules }) => modules)
            .map(({ uservisible, completiondata }) => [uservisible, completiondata?.state])[0];
    };

    assert.deepEqual(
        [await getState(16003), await getState(16004)],
        [
            [true, 0],
            [false, undefined],
        ],
    );
    // Viewing page 3 completes module 16003, and that in turn opens 16004.
    await call('mod_page_view_page', { pageid: 3 });
    assert.deepEqual(
        [await getState(16003), await getState(16004)],
        [
            [true, 1],
            [true, undefined],
        ],
    );
});

test('tells which ticks change more of the course than themselves', async () => {
    // Maps the id of each listed module to its `valueused`. `has` tells whether a module is
    // listed, which `get` can't, since a module without completion data gives undefined as well.
    const getPages = async () => {
        const sections = await call('core_course_get_contents', { courseid: 2 });
        const modules = (
            sections as unknown as { modules: { id: number; completiondata?: { valueused: boolean } }[] }[]
        ).flatMap(section => section.modules);

        return new Map(modules.map(({ id, completiondata }) => [id, completiondata?.valueused]));
    };

    const before = await getPages();
    // The tick of 16002 affects nothing else, while that of 16005 does: 16008 is listed only once
    // it is set.
    assert.deepEqual([before.get(16002), before.get(16005), before.has(16008)], [false, true, false]);

    await call('core_completion_update_activity_completion_status_manually', { cmid: 16005, completed: 1 });
    assert.equal((await getPages()).has(16008), true);
});

test('an old site lacks what came later', async () => {
    // A second site with other settings, so the shared one isn't touched.
    const old = await useSite('student', SITES.school);
    // The first function doesn't exist there, and the second doesn't know `mypage`. The same
    // function without it succeeds, which shows that the parameter alone was refused.
    const errors = [
        await old.call('tool_mobile_call_external_functions'),
        await old.call('core_block_get_dashboard_blocks', { mypage: '__courses' }),
        await old.call('core_block_get_dashboard_blocks'),
    ].map(({ errorcode }) => errorcode);

    assert.deepEqual(errors, ['invalidrecord', 'invalidparameter', undefined]);
});
