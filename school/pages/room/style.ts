export const roomStyle = `
  * { box-sizing: border-box; margin: 0; }
  html { height: 100%; font: 14px/1.55 "Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", sans-serif; color: #eaf1ee; }
  body { height: 100%; display: grid; grid-template-columns: 316px minmax(0, 1fr); background: #16302a; user-select: none; }
  .side { min-height: 0; display: flex; flex-direction: column; gap: 18px; padding: 24px 20px; background: #0f2520; }
  h1 { font-size: 21px; line-height: 1.35; }
  h2 { margin-bottom: 8px; font-size: 13px; font-weight: 600; color: #9cc4b8; }
  .side p { color: #9cc4b8; }
  .row { display: flex; flex-wrap: wrap; gap: 8px; }
  button { padding: 6px 13px; border: 1px solid #3b6559; border-radius: 9px; background: #1b3d35; font: inherit; color: inherit; cursor: pointer; }
  button:hover:enabled { border-color: #7fc4af; }
  button:focus-visible { outline: 3px solid #9fd0c1; outline-offset: 1px; }
  button:disabled { color: #6d8b82; cursor: default; }
  .leave { border-color: #ffca62; background: #ffca62; color: #4a3505; font-weight: 600; }
  .leave:hover:enabled { background: #ffd682; }
  ul, ol { list-style: none; padding: 0; overflow-y: auto; }
  .views { display: grid; gap: 8px; max-height: 40vh; }
  .views li { padding: 8px 10px; border-radius: 10px; background: #16302a; border-left: 6px solid var(--colour); }
  .views b { display: block; margin-bottom: 6px; }
  .views button { padding: 2px 9px; font-size: 13px; }
  .said { flex: 1; min-height: 60px; font-size: 13px; }
  .said li { padding: 4px 0; border-bottom: 1px solid #1d3a33; overflow-wrap: anywhere; }
  .stage { display: grid; place-content: center; text-align: center; color: #7fa89c; border: 2px dashed #2c5248; border-radius: 18px; margin: 24px; }
  .stage b { font-size: 24px; color: #cfe3dc; }
  .stage.split { grid-template-columns: 2fr 1fr; grid-template-rows: 1fr 1fr; place-content: stretch; gap: 14px; border: 0; }
  .split div { display: grid; place-content: center; border-radius: 16px; background: #1b3d35; }
  .split div:first-child { grid-row: span 2; }
`;

export const viewStyle = `
  * { box-sizing: border-box; margin: 0; }
  html, body { height: 100%; font: 15px/1.5 "Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", sans-serif; }
  body { display: flex; flex-direction: column; justify-content: center; align-items: center; gap: 10px; color: #10251f; user-select: none; }
  h1 { font-size: 26px; }
  p { min-height: 1.5em; padding: 0 16px; text-align: center; }
  button { padding: 6px 16px; border: 0; border-radius: 9px; background: #10251f; color: #fff; font: inherit; cursor: pointer; }
`;
