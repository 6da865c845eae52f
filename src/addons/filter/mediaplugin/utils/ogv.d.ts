/** What the app uses of the decoders. Their player is an element that behaves like a video. */
declare module 'ogv' {
    export const OGVCompat: { supported(component: 'OGVPlayer'): boolean };
    export const OGVLoader: { base: string };

    export class OGVPlayer extends HTMLVideoElement {
        stop(): void;
    }
}
