/*
 * Builds the complete HTML pages that a person sees in the browser. `drawPage` escapes the title
 * and sets the given markup into a shared layout, and `drawNotice` does the same for a plain
 * sentence, which it escapes first. The no-referrer setting keeps the page's address, which can
 * carry a token or a flow id, out of the requests that follow from it.
 */
import type { Page } from '../requests/router.ts';

/**
 * Both kinds of quote are included, so escaped text can stand inside a quoted attribute as well as
 * between elements.
 */
const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/**
 * Works in a single pass, so the ampersand of an inserted entity is not escaped again. The
 * fallback serves the type checker, as the pattern matches just the five keys of `ENTITIES`.
 */
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);

/**
 * Goes into the page as it stands, so no stylesheet has to be fetched. The label's margin of -8px
 * narrows the form's 12px gap to 4px, which ties a label to its field.
 */
const STYLE = `
:root { color-scheme: dark; --ground:#0e0f11; --panel:#15171b; --raised:#1d2026;
  --line:rgb(255 255 255 / 8%); --text:#f2f1ee; --text-2:rgb(242 241 238 / 68%);
  --accent:#d9b77e; --primary:#f3eee4; --on-primary:#17181b; --bad:#f87171 }
* { box-sizing:border-box; margin:0 }
body { min-height:100vh; display:grid; place-items:center; padding:24px; background:var(--ground);
  color:var(--text); font:13px/1.5 Inter,system-ui,sans-serif }
main { width:min(100%,420px); padding:32px; display:grid; gap:16px; background:var(--panel);
  border:1px solid var(--line); border-radius:14px }
.brand { color:var(--accent); font:500 15px Lora,Georgia,serif }
h1 { font:500 24px/1.25 Lora,Georgia,serif }
p { color:var(--text-2); overflow-wrap:anywhere }
form { display:grid; gap:12px }
label { margin-bottom:-8px; color:var(--text-2); font-size:12px }
input, button { width:100%; height:40px; padding:0 12px; border-radius:6px; font:inherit;
  transition:background 120ms ease-out }
input { background:var(--ground); color:var(--text); border:1px solid var(--line) }
button { background:var(--raised); color:var(--text); border:1px solid var(--line); cursor:pointer;
  overflow:hidden; text-overflow:ellipsis; white-space:nowrap }
button:hover { border-color:var(--text-2) }
button:active { background:var(--ground) }
button.primary { background:var(--primary); color:var(--on-primary); border-color:transparent;
  font-weight:600 }
button.primary:hover { background:#fff }
button.quiet { background:none; border-color:transparent; color:var(--text-2) }
:focus-visible { outline:2px solid var(--accent); outline-offset:2px }
.error { color:var(--bad) }
@media (prefers-reduced-motion: reduce) { * { transition:none !important } }`;

/** `content` is markup: whatever came from outside must have been escaped. */
export const drawPage = (title: string, content: string): Page => ({
  html: `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<meta name="referrer" content="no-referrer"><title>${escapeHtml(title)} · Tovix</title>
<style>${STYLE}</style></head>
<body><main><div class="brand">Tovix</div><h1>${escapeHtml(title)}</h1>${content}</main></body></html>`,
});

export const drawNotice = (title: string, text: string): Page =>
  drawPage(title, `<p>${escapeHtml(text)}</p>`);
