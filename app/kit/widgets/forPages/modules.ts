// What the widgets are made with, for scripts of the school's pages. The client's own code imports these things instead.
import { getUrlParam } from '@kit/query';
import axios from 'axios';
import lodash from 'lodash-es/lodash.default.js';
import { createApp, h } from 'vue';
import { atLoad, paths, requester } from '../base/api';
import { define } from '../base/registry';
import { cubicBezier } from '../base/scrollTo';

const helpers = {
  'get-url-param': { getUrlParam },
  'bezier-easing': cubicBezier,
  axios,
  lodash,
  /** With this, a plain script shows the modules that are components. */
  vue: { createApp, h },
};
for (const [name, helper] of Object.entries(helpers)) define(`win-common:widget/common/${name}/${name}`, () => helper);

/** Like the requests of the widgets, but they never carry `__tips__`. */
define('win-client-player:widget/common/api/api', () => requester(paths, () => ({ ...atLoad, __tips__: undefined })));
