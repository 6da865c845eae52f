import { Observable, type OperatorFunction } from 'rxjs';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';

export type RecorderState = 'inactive' | 'recording' | 'paused';

/** What the sheet uses of the MP3 recorder. Its `state` changes only after its events. */
export interface AudioRecorder {
    readonly state: RecorderState;
    start(): void;
    stop(): void;
    pause(): void;
    resume(): void;
    addEventListener(type: string, listener: (event: Event) => void): void;
    removeEventListener(type: string, listener: (event: Event) => void): void;
}

export interface AudioRecording {
    /** Address under which the page can play it. */
    url: string;
    blob: Blob;
}

type Media = { recorder: AudioRecorder } | undefined;
type Listeners = Record<string, (event: Event) => void>;

const STATES = { start: 'recording', resume: 'recording', pause: 'paused', stop: 'inactive' } as const;

/** Turns the recorders of the runs into the state of the present one. */
export function recorderStatus(): OperatorFunction<Media, RecorderState> {
    return followRecorder<RecorderState>('inactive', emit => ({
        first: media => media?.recorder.state ?? 'inactive',
        listeners: Object.fromEntries(Object.entries(STATES).map(([event, state]) => [event, () => emit(state)])),
    }));
}

/** Turns the recorders of the runs into what the present one has recorded. */
export function recorderAudioRecording(): OperatorFunction<Media, AudioRecording | undefined> {
    return followRecorder<AudioRecording | undefined>(undefined, emit => {
        const chunks: Blob[] = [];

        return {
            first: () => undefined,
            listeners: {
                dataavailable: event => chunks.push((event as BlobEvent).data),
                error: event => void CoreDomUtils.showErrorModal((event as ErrorEvent).error),
                stop: () => {
                    const blob = new Blob(chunks, { type: 'audio/mpeg' });
                    emit({ url: URL.createObjectURL(blob), blob });
                },
            },
        };
    });
}

/** @param follow Called for each run. It tells the value at the run's begin, and emits the later ones. */
function followRecorder<T>(
    initialValue: T,
    follow: (emit: (value: T) => void) => { first: (media: Media) => T; listeners: Listeners },
): OperatorFunction<Media, T> {
    return source =>
        new Observable<T>(subscriber => {
            let stopListening = (): void => undefined;
            subscriber.next(initialValue);

            const subscription = source.subscribe(media => {
                stopListening();

                const { first, listeners } = follow(value => subscriber.next(value));
                // The recorder's events come from outside the zone.
                const wrapped = Object.entries(listeners).map(
                    ([name, listener]) => [name, (event: Event) => NgZone.run(() => listener(event))] as const,
                );
                wrapped.forEach(([name, listener]) => media?.recorder.addEventListener(name, listener));
                stopListening = () =>
                    wrapped.forEach(([name, listener]) => media?.recorder.removeEventListener(name, listener));

                subscriber.next(first(media));
            });

            return () => {
                subscription.unsubscribe();
                stopListening();
            };
        });
}
