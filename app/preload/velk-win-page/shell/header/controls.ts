import { ref } from 'vue';
import { onHost } from '../conf';

export type HeaderAction = 'back' | 'refresh' | 'min' | 'max' | 'exit';
export type HeaderControl = HeaderAction | 'logo';

/** Shared by all headers: a header that opens later, over a web page, has missed the client's message. */
export const windowMax = ref(false);

onHost('RetMax', ({ isFullScreen }) => (windowMax.value = Boolean(isFullScreen)));
