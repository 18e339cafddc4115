import { ref } from 'vue';
import { onHost } from '../conf';

export type HeaderAction = 'back' | 'refresh' | 'min' | 'max' | 'exit';
export type HeaderControl = HeaderAction | 'logo';

/** One for all headers: that of a web page which opens in a maximised window has missed the client's word. */
export const windowMax = ref(false);

onHost('RetMax', ({ isFullScreen }) => (windowMax.value = Boolean(isFullScreen)));
