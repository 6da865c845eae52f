/*
 * Plays the part of a package: it sets, reads, commits and finishes through the model's LMS calls,
 * then checks the answers, the error codes and what was handed over for saving. A fresh model,
 * already initialized, is built before each test, and its saves are gathered in a list that the
 * tests read back by element name. Timers are faked, so delayed saves happen when a test moves the
 * clock. The sums of time spans are checked apart, without a model.
 */
import { AddonModScormDataModel12, addTime, type ScoRuntimeData, type ScoTracks } from './data-model-12';

/**
 * Credit and normal mode are both needed before a score is compared with the mastery score.
 */
const VALUES = {
    'cmi.core.student_name': 'Lind, Ana',
    'cmi.core.credit': 'credit',
    'cmi.core.lesson_mode': 'normal',
    'cmi.core.total_time': '00:10:00',
};

describe('What a learning package talks to', () => {
    let model: AddonModScormDataModel12;
    let saved: ScoTracks[];
    let save: (tracks: ScoTracks) => void;

    const start = (values: Record<string, string> = {}, data: Partial<ScoRuntimeData> = {}): void => {
        // The merged values come last, so element values have to be passed as the first argument;
        // any in the second would be replaced.
        const all = { scoId: 7, auto: false, isKept: true, isStrict: false, ...data, values: { ...VALUES, ...values } };
        // The arrow looks up "save" at each call. Handing over the function itself would leave the
        // model with the first one when a test swaps it.
        model = new AddonModScormDataModel12(all, tracks => save(tracks));
        model.LMSInitialize('');
    };
    // Gives one error code for each value. Even the answer "false" is a non-empty text, so the
    // code is read after failures too.
    const set = (values: Record<string, unknown>): string[] =>
        Object.entries(values).map(([name, value]) => model.LMSSetValue(name, value) && model.LMSGetLastError());
    // Merges all saves in their order, so the later value of an element wins.
    const getSaved = (): Record<string, string> =>
        Object.fromEntries(saved.flatMap(({ tracks }) => tracks.map(({ element, value }) => [element, value])));

    beforeEach(() => {
        vi.useFakeTimers();
        saved = [];
        save = tracks => void saved.push(tracks);
        start();
    });
    afterEach(() => vi.useRealTimers());

    // Index 3 is refused because the list is still empty: a new entry may have at most the current
    // count, here 0, as its index.
    test.each([
        ['cmi.core.student_name', '403'],
        ['cmi.core._children', '402'],
        ['cmi.core.lesson_status', '405'],
        ['cmi.core.score.raw', '405'],
        ['cmi.interactions.3.id', '201'],
        ['cmi.nothing', '201'],
        ['cmi.suspend_data', '0'],
    ])('takes "half" for %s with the error %s', (name, code) => {
        expect(model.LMSSetValue(name, 'half')).toBe(String(code === '0'));
        expect(model.LMSGetLastError()).toBe(code);
    });

    test.each([
        ['cmi.core.student_name', 'Lind, Ana', '0'],
        ['cmi.core.lesson_status', 'not attempted', '0'],
        ['cmi.core.score._children', 'raw,min,max', '0'],
        ['cmi.interactions._count', '1', '0'],
        ['cmi.interactions.0.id', '', '404'],
        ['cmi.core.exit', '', '404'],
        ['cmi.suspend_data._children', '', '202'],
        ['cmi.core._count', '', '203'],
        ['cmi.nothing._count', '', '201'],
        ['', '', '201'],
    ])('answers %s with "%s" and the error %s', (name, value, code) => {
        // Gives the list its one entry, which "_count" reports although the id itself can't be
        // read back.
        set({ 'cmi.interactions.0.id': 'a' });

        expect([model.LMSGetValue(name), model.LMSGetLastError()]).toEqual([value, code]);
    });

    test('talks only between the beginning and the end', () => {
        expect([model.LMSInitialize(''), model.LMSGetLastError()]).toEqual(['false', '101']);
        // Undefined doesn't pass for the empty text. The refused call leaves the visit open, so
        // the next one can still finish it.
        expect([model.LMSFinish(undefined), model.LMSGetLastError()]).toEqual(['false', '201']);
        expect(model.LMSFinish('')).toBe('true');
        expect([model.LMSCommit(''), model.LMSGetLastError()]).toEqual(['false', '301']);
        expect(model.LMSInitialize('')).toBe('true');
    });

    test('saves what has changed, once, under the site’s names', () => {
        expect(set({ 'cmi.objectives.0.id': 'a', 'cmi.core.session_time': '00:01:00' })).toEqual(['0', '0']);
        expect(model.LMSCommit('')).toBe('true');
        // The package has set no exit, so "suspend" goes along with the change. The session time
        // stays behind until it is added to the total.
        expect(getSaved()).toEqual({ 'cmi.objectives_0.id': 'a', 'cmi.core.exit': 'suspend' });

        model.LMSCommit('');
        expect(saved).toHaveLength(1);
        expect(getSaved()).not.toHaveProperty('cmi.core.session_time');
    });

    test('saves again what could not be saved', () => {
        // The model catches this and doesn't mark the values as saved, so the next commit finds
        // the same difference again.
        save = () => {
            throw new Error('Nobody is there.');
        };
        set({ 'cmi.suspend_data': 'page 3' });
        expect([model.LMSCommit(''), model.LMSGetLastError()]).toEqual(['false', '101']);

        save = tracks => void saved.push(tracks);
        expect(model.LMSCommit('')).toBe('true');
        expect(getSaved()).toMatchObject({ 'cmi.suspend_data': 'page 3' });
    });

    test('saves by itself what a package only sets, and at once while it is being closed', () => {
        set({ 'cmi.suspend_data': 'page 3' });
        // Well beyond the delay of 1000 milliseconds after which set values are saved.
        vi.advanceTimersByTime(5000);
        expect(getSaved()).toMatchObject({ 'cmi.suspend_data': 'page 3' });

        set({ 'cmi.suspend_data': 'page 4' });
        model.end();
        expect(getSaved()).toMatchObject({ 'cmi.suspend_data': 'page 4' });
        // No clock is moved here: after end() each accepted value is saved within the call that
        // sets it.
        set({ 'cmi.suspend_data': 'page 5' });
        expect(getSaved()).toMatchObject({ 'cmi.suspend_data': 'page 5' });
    });

    // Reaching the mastery score exactly is a pass, and 79.5 against 80 is a failure. Suspending
    // an incomplete test holds back the failure but not the pass.
    test.each([
        ['a visit without a word', {}, {}, 'completed'],
        ['enough points', { 'cmi.student_data.mastery_score': '80' }, { 'cmi.core.score.raw': 80 }, 'passed'],
        ['too few points', { 'cmi.student_data.mastery_score': '80' }, { 'cmi.core.score.raw': '79.5' }, 'failed'],
        [
            'an interrupted test',
            { 'cmi.student_data.mastery_score': '80' },
            { 'cmi.core.score.raw': 10, 'cmi.core.lesson_status': 'incomplete', 'cmi.core.exit': 'suspend' },
            'incomplete',
        ],
        [
            'enough points in a test that ends as suspended',
            { 'cmi.student_data.mastery_score': '80' },
            { 'cmi.core.score.raw': 90, 'cmi.core.lesson_status': 'incomplete', 'cmi.core.exit': 'suspend' },
            'passed',
        ],
    ])('takes %s for what it is', (_, values, changes, status) => {
        start(values);
        set(changes);
        model.LMSFinish('');

        expect(getSaved()['cmi.core.lesson_status']).toBe(status);
    });

    test('counts nothing of a preview, also where the package does', () => {
        start({ 'cmi.core.lesson_mode': 'browse' });
        set({ 'cmi.core.score.raw': 100, 'cmi.core.lesson_status': 'completed' });
        // The package still reads back its own score; the preview limits just what is saved.
        expect(model.LMSGetValue('cmi.core.score.raw')).toBe('100');
        model.LMSCommit('');
        // The commit has already saved "browsed", so finishing finds nothing more to hand over.
        model.LMSFinish('');

        expect(getSaved()).toEqual({ 'cmi.core.lesson_status': 'browsed' });
    });

    test('adds the time of each visit, and forgets how the last one ended', () => {
        // The old exit is dropped from the values but remembered as saved. That is why finishing
        // has to write an empty one over it.
        start({ 'cmi.core.exit': 'suspend', 'cmi.core.lesson_status': 'incomplete' });
        set({ 'cmi.core.session_time': '00:05:30.5' });
        model.LMSFinish('');
        expect(getSaved()).toEqual({ 'cmi.core.total_time': '00:15:30.05', 'cmi.core.exit': '' });

        model.LMSInitialize('');
        // The session time was removed once it had been added, so a visit that reports none leaves
        // the total as it was.
        model.LMSFinish('');
        expect(getSaved()).toMatchObject({ 'cmi.core.total_time': '00:15:30.05' });
    });

    // A wish of the package goes before the automatic step: "previous" wins although the next part
    // would follow by itself.
    test.each([
        ['continue', false, 'next'],
        ['previous', true, 'previous'],
        ['', true, 'next'],
        ['', false, undefined],
    ])('leads on with the wish "%s" (by itself: %s)', (wish, auto, go) => {
        start({}, { auto });
        set({ 'nav.event': wish });
        model.LMSFinish('');

        expect(saved.at(-1)?.go).toBe(go);
    });
});

// Hundredths carry over: 59:59.99 and 0.01 make a full hour, and the fraction disappears when it
// is zero. Hours don't wrap at 24, and an empty span counts as nothing.
test.each([
    ['00:59:59.99', '00:00:00.01', '01:00:00'],
    ['00:00:01.50', '00:00:00.75', '00:00:02.25'],
    ['60:00:00', '45:30:00', '105:30:00'],
    ['00:10:00', '', '00:10:00'],
])('%s and %s are %s', (first, second, sum) => expect(addTime(first, second)).toBe(sum));
