// A plain script for pages of the school whose other scripts need jQuery. They load it before those.
import $ from 'jquery';
import addMouseWheel from 'jquery-mousewheel';

addMouseWheel($);
// The address of each GET request gets the time, so that no cache answers it.
$.ajaxSetup({ cache: false });
Object.assign(window, { $, jQuery: $ });
