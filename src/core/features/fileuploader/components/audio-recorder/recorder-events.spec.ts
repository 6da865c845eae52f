/*
 * Checks the two operators that follow a recorder, using plain event targets in place of real
 * recorders. One run goes through its events, then a second recorder replaces it, and at last the
 * subscriptions end; events that come from a recorder no longer followed must change nothing.
 */
import { BehaviorSubject } from 'rxjs';
import { useApp } from '../../../../../testing/unit/app';
import { type AudioRecorder, type AudioRecording, recorderAudioRecording, recorderStatus } from './recorder-events';

/**
 * The state stays as given here whatever events are sent, so later states can only come from the
 * event names.
 */
const createRecorder = (state = 'inactive') =>
    Object.assign(new EventTarget(), { state }) as unknown as AudioRecorder & EventTarget;
const send = (recorder: EventTarget, name: string, data?: Blob): void =>
    void recorder.dispatchEvent(Object.assign(new Event(name), { data }));

describe('The runs of a recorder', () => {
    useApp();

    it('give the state and the sound of the newest one', async () => {
        const [first, second] = [createRecorder(), createRecorder('paused')];
        const media$ = new BehaviorSubject<{ recorder: AudioRecorder } | undefined>(undefined);
        const states: string[] = [];
        const recordings: (AudioRecording | undefined)[] = [];
        const subscriptions = [
            media$.pipe(recorderStatus()).subscribe(state => states.push(state)),
            media$.pipe(recorderAudioRecording()).subscribe(recording => recordings.push(recording)),
        ];

        media$.next({ recorder: first });
        // Drops the 'inactive' values from subscribing and from the new media, so that only those
        // caused by events are compared.
        states.length = 0;
        ['start', 'pause', 'resume'].forEach(name => send(first, name));
        send(first, 'dataavailable', new Blob(['a']));
        send(first, 'dataavailable', new Blob(['b']));
        send(first, 'stop');
        expect(states).toEqual(['recording', 'paused', 'recording', 'inactive']);
        expect(await recordings.at(-1)?.blob.text()).toBe('ab');

        media$.next({ recorder: second });
        send(first, 'start');
        send(first, 'stop');
        // 'paused' was read from the second recorder itself, as it has sent no event yet.
        expect([states.at(-1), recordings.at(-1)]).toEqual(['paused', undefined]);

        subscriptions.forEach(subscription => subscription.unsubscribe());
        send(second, 'start');
        expect(states.at(-1)).toBe('paused');
    });
});
