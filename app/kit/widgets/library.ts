// The widgets that a player shows only if a script of its page requests one of them. They are one file of their own, so
// that no lesson has to wait for them.
import './alert';
import './base/scrollTo';
import './bubble/Bubble';
import './carousel';
import './downloads/DownloadManager';
import './exam';
import './exam/handleClassExam';
import './forPages/modules';
import './readAlong';
