/*
 * Passes on the class and the one instance that `getInstance` keeps.
 */
import { SessionBase } from './sessionBase';

export { SessionBase };

export default SessionBase.getInstance();
