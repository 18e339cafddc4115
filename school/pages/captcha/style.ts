/*
 * Styles the captcha's dialog, with the scene, piece and knob sized from the same constants that
 * limit the movement in the script. Piece and knob both take their place from `--left`, which the
 * script sets on the dialog and they inherit, so one value moves them together. Plain selectors
 * such as `button` are enough, because the text is inserted inside the captcha's shadow root.
 */
import { PICTURE, PIECE } from './wire';

export const style = `
dialog { padding: 18px 20px 14px; border: 0; border-radius: 16px; color: #22303c; user-select: none;
  box-shadow: 0 12px 40px rgb(22 48 42 / 30%); -webkit-app-region: no-drag; }
dialog::backdrop { background: rgb(22 48 42 / 40%); }
header, footer { display: flex; align-items: center; justify-content: space-between; }
button { padding: 4px 6px; border: 0; background: none; color: #17886e; font: inherit; cursor: pointer; }
.close { color: #5b6b76; font-size: 22px; line-height: 1; }
.scene { position: relative; width: ${PICTURE.width}px; height: ${PICTURE.height}px; margin: 10px 0 14px;
  border-radius: 10px; background: #e9f2ef center / cover; }
.piece, .knob { position: absolute; left: var(--left); width: ${PIECE}px; cursor: grab; touch-action: none; }
.piece { height: ${PIECE}px; background-size: cover; filter: drop-shadow(0 1px 3px #000a); }
.track { position: relative; height: 40px; border-radius: 20px; background: #e9f2ef; color: #5b6b76; font-size: 13px;
  line-height: 40px; text-align: center; }
.knob { top: 0; height: 40px; border-radius: 20px; background: #17886e; color: #fff; font-size: 20px; line-height: 38px; }
:focus-visible { outline: 3px solid #9fd0c1; outline-offset: 2px; }
footer { margin-top: 8px; font-size: 13px; }
output { color: #d9483b; }
`;
