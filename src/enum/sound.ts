/** Whether media have failed because the system's sound has gone. `message` is the browser's own. */
export const isAboutSound = (message = ''): boolean => message.includes('AUDIO_RENDERER_ERROR');
