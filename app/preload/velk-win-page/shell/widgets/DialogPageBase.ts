import { useRouter } from 'vue-router';
import { $client } from '../frameBridge';

/** For the child pages of the course detail, which are shown as dialogs. Call it in their setup. */
export function DialogPageBase() {
  const router = useRouter();
  return {
    /** If the application runs in a frame, asks the parent page to dim itself too. */
    showClientMask: (): void => void $client.dialog({ isShow: true }),
    handleClose: (): void => router.go(-1),
  };
}
