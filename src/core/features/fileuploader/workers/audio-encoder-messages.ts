/** The settings of the encoder. */
export interface AudioEncoderConfig {
    /** Address of its WebAssembly module. */
    vmsgWasmUrl: string;
}

interface InitAudioEncoderMessage {
    name: 'init-audio-encoder';
    config: AudioEncoderConfig;
}

export function initAudioEncoderMessage(config: AudioEncoderConfig): InitAudioEncoderMessage {
    return { name: 'init-audio-encoder', config };
}

/**
 * The name alone decides and config isn't looked at, so senders should build the message with
 * initAudioEncoderMessage, whose parameter makes them give one.
 */
export function isInitAudioEncoderMessage(message: unknown): message is InitAudioEncoderMessage {
    return (
        typeof message === 'object' && message !== null && 'name' in message && message.name === 'init-audio-encoder'
    );
}
