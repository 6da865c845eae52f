import { initMp3MediaEncoder } from 'mp3-mediarecorder/worker';
import { isInitAudioEncoderMessage } from './audio-encoder-messages';

// The encoder listens for itself once it has its settings.
addEventListener('message', function start({ data }: MessageEvent<unknown>) {
    if (isInitAudioEncoderMessage(data)) {
        removeEventListener('message', start);
        initMp3MediaEncoder(data.config);
    }
});
