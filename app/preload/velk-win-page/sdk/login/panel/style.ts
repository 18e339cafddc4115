// Pages restyle the panel through its classes, its marks, the root's `data-showPage`, or just these custom properties.
export const style = `
html, body { margin: 0; padding: 0; }
#krv_login { position: relative; height: 0; transition: height 400ms; color: var(--ink, #22303c); }
#krv_login * { box-sizing: border-box; }
#krv_login [hidden] { display: none; }
.krvLogin__view { position: relative; display: none; }
.krvLogin__view.qLog__Active { display: flow-root; }
.krvLogin__title { display: flex; align-items: baseline; justify-content: space-between; margin-bottom: 14px; }
.krvLogin__title h2 { margin: 0; font-size: 18px; }
.krvLogin__row { display: flex; align-items: center; gap: 8px; height: 46px; margin-bottom: 12px; padding: 0 12px;
  border: 1px solid var(--line, #d5e1dd); border-radius: 10px; background: #fff; }
.krvLogin__row:focus-within { border-color: var(--green, #17886e); box-shadow: 0 0 0 3px var(--raised, #e9f2ef); }
.krvLogin__row input { flex: 1; width: 0; height: 100%; padding: 0; border: 0; outline: 0; background: none; font: inherit; }
.krvLogin__row input::placeholder { color: #7b8a93; font-size: 13px; }
.krvLogin__icon { display: inline-flex; flex: none; color: var(--ink-soft, #5b6b76); }
.krvLogin__icon svg { width: 18px; height: 18px; fill: none; stroke: currentColor; stroke-width: 2;
  stroke-linecap: round; stroke-linejoin: round; }
.krvLogin__icon-user, .krvLogin__icon-lock { order: -1; }
.krvLogin__icon[data-sdkDom], .krvLogin__picture, .krvLogin__remember { cursor: pointer; }
.krvLogin__icon-close:not(.qLog__Active) { display: none; }
.krvLogin__code, .krvLogin__picture { display: flex; flex: none; align-items: center; justify-content: center; height: 100%; }
.krvLogin__code { width: 45%; }
.krvLogin__picture { width: 46%; gap: 6px; }
.krvLogin__picture img { flex: 1; width: 0; height: 80%; object-fit: contain; }
.krvLogin__code button, .krvLogin__link { padding: 0; border: 0; background: none; color: var(--green, #17886e);
  font: inherit; font-size: 14px; cursor: pointer; }
.krvLogin__code button { width: 100%; height: 60%; border-left: 1px solid var(--line, #d5e1dd); }
.krvLogin__code button:disabled { color: #8a989f; pointer-events: none; }
.krvLogin__submit { width: 100%; height: 46px; margin-top: 6px; border: 0; border-radius: 23px;
  background: var(--green, #17886e); color: #fff; font: inherit; font-size: 16px; cursor: pointer; }
.krvLogin__submit:disabled { background: #e3e9e7; color: #7b8a93; cursor: default; }
.krvLogin__submit.disable:disabled { background: var(--green-light, #9fd0c1); color: #fff; cursor: progress; }
.krvLogin__submit.disable:disabled::before { content: ''; display: inline-block; width: 14px; height: 14px; margin-right: 8px;
  border: 2px solid currentColor; border-left-color: transparent; border-radius: 50%; vertical-align: -2px;
  animation: krvLogin__turn 1s linear infinite; }
@keyframes krvLogin__turn { to { rotate: 1turn; } }
.krvLogin__links { display: flex; justify-content: center; margin-top: 14px; }
.krvLogin__links .krvLogin__link { padding: 0 14px; }
.krvLogin__link + .krvLogin__link { border-left: 1px solid var(--line, #d5e1dd); }
.krvLogin__link:hover { text-decoration: underline; }
.krvLogin__remember { display: flex; align-items: center; gap: 6px; margin-bottom: 8px; font-size: 14px; }
.krvLogin__voice { display: none; }
.krvLogin__done { display: grid; justify-items: center; gap: 8px; padding: 16px; }
.krvLogin__done svg { width: 56px; height: 56px; color: var(--green, #17886e); }
.krvLogin__tip { position: absolute; z-index: 1; top: 0; left: 50%; width: max-content; max-width: 100%; padding: 7px 16px;
  border-radius: 18px; background: var(--red, #d9483b); color: #fff; font-size: 14px; overflow-wrap: anywhere;
  translate: -50%; opacity: 0; visibility: hidden; pointer-events: none; }
.krvLogin__tip[data-sdkDom=success] { z-index: 2; background: var(--green, #17886e); }
.krvLogin__tip.qLog__Active { opacity: 1; visibility: visible; transition: opacity 600ms; }
`;
