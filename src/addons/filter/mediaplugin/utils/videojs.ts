// A bundle of its own: nobody needs it but iOS, for a few films.
export { initializeVideoJSOgvJS } from './videojs-ogvjs';
export { default as videojs } from 'video.js';
