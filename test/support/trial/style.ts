export const style = `
  * { box-sizing: border-box; margin: 0; }
  html { height: 100%; font: 14px/1.55 "Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", sans-serif; color: #22303c; }
  body { height: 100%; min-height: 560px; display: flex; flex-direction: column; background: #f4f7f6; user-select: none; }
  /* The window has no frame, so people move it by this bar. The client tells how much of its right end to keep free. */
  header { app-region: drag; flex: none; display: flex; align-items: center; gap: 10px; height: 52px; padding: 0 calc(12px + var(--window-buttons-width, 0px)) 0 24px; }
  header nav { app-region: no-drag; margin-left: auto; display: flex; }
  header button { display: grid; width: 36px; height: 32px; padding: 9px 11px; border: 0; border-radius: 8px; background: none; fill: none; stroke: #4c5a64; stroke-width: 1.4; }
  header button:hover:enabled { background: #e0e8e5; }
  header > svg { width: 26px; height: 26px; }
  header b { font-size: 16px; letter-spacing: .06em; }
  time { margin-left: 14px; color: #667782; }
  main { flex: 1; min-height: 0; width: 100%; max-width: 1240px; margin: 0 auto; padding: 4px 24px 24px; display: grid; grid-template-columns: minmax(0, 1fr) 372px; gap: 18px; }
  .left { display: flex; flex-direction: column; gap: 16px; min-height: 0; }
  .hello { flex: none; min-height: 148px; padding: 24px 28px; border-radius: 16px; background: #12715b; color: #fff; display: flex; justify-content: space-between; align-items: center; gap: 24px; }
  h1 { font-size: 25px; line-height: 1.35; font-weight: 700; }
  .hello p { margin-top: 4px; color: #cfe8df; }
  form { position: relative; display: flex; gap: 8px; }
  input { width: 168px; height: 38px; padding: 0 12px; border: 0; border-radius: 9px; font: inherit; color: #22303c; background: #fff; user-select: text; }
  #fault { position: absolute; top: 100%; left: 2px; margin-top: 6px; color: #ffe3b0; font-size: 13px; }
  button { font: inherit; color: inherit; cursor: pointer; }
  button:disabled { cursor: default; }
  button:focus-visible, input:focus-visible { outline: 3px solid #9fd0c1; outline-offset: 1px; }
  .main { height: 38px; padding: 0 20px; border: 0; border-radius: 9px; background: #ffca62; color: #4a3505; font-weight: 600; }
  .main:hover { background: #ffd682; }
  .plain { height: 38px; padding: 0 18px; border: 1px solid #7fb8a8; border-radius: 9px; background: none; color: #fff; }
  .plain:hover { background: #1c8069; }
  .tiles { flex: 1; min-height: 0; display: grid; grid-template-columns: repeat(2, minmax(0, 1fr)); grid-auto-rows: minmax(0, 1fr); gap: 14px; max-height: 460px; }
  .tile { position: relative; display: flex; align-items: center; gap: 14px; padding: 0 18px; text-align: left; background: #fff; border: 1px solid #e0e8e5; border-radius: 14px; }
  .tile svg { flex: none; width: 44px; height: 44px; padding: 10px; border-radius: 12px; background: #e6f2ee; fill: none; stroke: #12715b; stroke-width: 1.6; stroke-linecap: round; stroke-linejoin: round; }
  .tile b, .tile small { display: block; }
  .tile b { font-size: 16px; color: #22303c; }
  .tile small { font-size: 13px; color: #667782; }
  .tile i { position: absolute; top: 9px; right: 12px; font-size: 12px; font-style: normal; color: #8a6a1f; }
  .client { min-height: 0; display: flex; flex-direction: column; background: #fff; border: 1px solid #e0e8e5; border-radius: 16px; padding: 16px 18px; }
  h2 { font-size: 16px; }
  .client > p { color: #667782; font-size: 13px; }
  .tries { margin-top: 10px; display: grid; grid-template-columns: 44px 1fr; gap: 8px 6px; align-items: baseline; }
  .tries > span { color: #667782; font-size: 13px; }
  .tries > div { display: flex; flex-wrap: wrap; gap: 6px; }
  .tries button { padding: 4px 10px; border: 1px solid #cfdcd7; border-radius: 8px; background: #f8fbfa; }
  .tries button:hover:enabled { border-color: #17886e; color: #12715b; }
  .tries button:disabled { color: #9aa7ae; }
  .client h3 { margin-top: 14px; padding-top: 12px; border-top: 1px solid #edf1ef; font-size: 14px; }
  ol { flex: 1; min-height: 60px; margin: 6px -6px 0 0; padding: 0 6px 0 0; list-style: none; overflow-y: auto; font-size: 13px; user-select: text; }
  li { padding: 5px 0; border-bottom: 1px solid #f1f4f3; overflow-wrap: anywhere; }
  li b { color: #12715b; }
  li time { float: right; margin: 0 0 0 8px; font-size: 12px; color: #8b979e; }
  li span { display: block; color: #4c5a64; max-height: 4.7em; overflow: hidden; }
  [hidden] { display: none !important; }
`;
