import { useRouter } from 'vue-router';
import { $client } from '../frameBridge';

/** For the child pages of the course detail, which show themselves as dialogs. Call it in their setup. */
export function DialogPageBase() {
  const router = useRouter();
  return {
    /** Asks the page that frames the application, if one does, to dim itself too. */
    showClientMask: (): void => void $client.dialog({ isShow: true }),
    handleClose: (): void => router.go(-1),
  };
}
