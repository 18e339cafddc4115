// A plain page that embeds the record player as real pages do.

/**
 * `heard` lists the messages of the plug-in, each with the name of its event or of the call that it answers. `say`
 * sends a message to the plug-in, and `ask` one to the file manager. With `isSplit`, the teacher is shown apart.
 */
export const playerPage = (isSplit = false): string => `<!doctype html><meta charset="utf-8"><title>Player</title>
<style>body { margin: 0 } div { position: absolute; left: 0; top: 0; width: 640px; height: ${isSplit ? 480 : 360}px } #head { left: 660px; width: 320px; height: 240px }</style>
<div id="main"></div><div id="head"></div>
<script>
  const heard = [];
  const hear = ({ data }) => {
    const { callback, parameters } = JSON.parse(data);
    heard.push({ name: callback || parameters.type, ...parameters, at: performance.now() });
  };
  const embed = (place, mode) => {
    const element = Object.assign(document.createElement('embed'), { type: 'application/x-ppapi-krecordplayer', width: '100%', height: '100%' });
    element.setAttribute('src', 'win/' + mode + '.nmf');
    document.getElementById(place).append(element);
    element.addEventListener('message', hear, true);
    return element;
  };
  const files = Object.assign(document.createElement('embed'), { type: 'application/x-ppapi-kppfilemanager', width: 0, height: 0 });
  document.body.append(files);
  files.addEventListener('message', hear, true);
  const ask = (method, parameters) => files.postMessage(JSON.stringify({ method, parameters, callback: method }));
  const player = embed('main', 'stream');
  player.addEventListener('mouseup', () => heard.push({ name: 'mouseup' }));
  const say = (method, parameters, callback = 'callback') => player.postMessage({ module: 'module_player', method, parameters, callback });
  const start = (url, pos = 0, more = {}) => say('start_player', { url, pos, urlList: [], time_callback_spacing: 1000, speaker_index: -1, is_encode: true, ...split, ...more }, 'abnormalHandler');
  let split = {};
  if (${isSplit}) {
    say('set_mode', { mode: 'stream' });
    embed('head', 'head').postMessage({ module: 'module_player', method: 'set_mode', parameters: { mode: 'head' }, callback: 'callback' });
    split = { stream_x: 0, stream_y: 0, stream_w: 960, stream_h: 720, head_x: 960, head_y: 0, head_w: 320, head_h: 240 };
  }
</script>`;
