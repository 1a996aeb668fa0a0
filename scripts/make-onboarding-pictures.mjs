// Draws the onboarding's two pictures of the system settings: `node scripts/make-onboarding-pictures.mjs`.
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { chromium } from 'playwright';

const publicFolder = path.resolve(import.meta.dirname, '../src/pages/public');
/**
 * Embedded in the style as a data URL, because a page filled by setContent has no folder from
 * which a relative font path could load. make-font.mjs writes this file.
 */
const font = readFileSync(path.join(publicFolder, 'fonts/InterVariable.woff2'), 'base64');

const STYLE = `
  @font-face { font-family: Inter; src: url(data:font/woff2;base64,${font}); font-weight: 100 900; }
  body { display: grid; grid-template-columns: 92px 1fr; height: 192px; margin: 0; background: #1f1f22; color: #eee;
    font: 500 9px Inter; }
  nav, main { display: grid; align-content: start; gap: 5px; padding: 12px 8px; }
  nav { background: #2a2a2e; }
  nav > *, p { display: flex; align-items: center; gap: 6px; height: 19px; margin: 0; padding: 0 6px; border-radius: 5px; }
  p { height: 22px; background: #2c2c30; }
  i { height: 4px; border-radius: 2px; background: #ffffff24; }
  h1 { margin: 2px 2px 5px; font-size: 11px; }
  .icon { width: 10px; height: 10px; border-radius: 3px; background: #ffffff30; }
  .chosen { background: #0077dd; }
  .box { width: 9px; height: 9px; border: 1.5px solid #0090ff; border-radius: 3px; }
  .button { justify-self: end; margin: 6px 3px; padding: 5px 9px; border-radius: 5px; background: #55555b;
    outline: 2px solid #0090ff; outline-offset: 2px; }
  kbd { margin-left: auto; color: #ffffff85; font: inherit; }`;

/**
 * A grey bar that stands for text. The widest in the sidebar, 46 px, makes a row of 74 px with
 * icon, gap and padding, and the 92 px column leaves 76 px for it.
 */
const line = (width) => `<i style="width: ${width}px"></i>`;
/**
 * `place` counts from 0, and the chosen entry takes the place of a grey row: sidebar('Keyboard',
 * 4) drops the width 34 and puts the blue entry fifth of seven.
 */
const sidebar = (chosen, place) =>
  [38, 46, 30, 42, 34, 44, 28]
    .map((width, index) =>
      index === place ? `<div class="chosen">${chosen}</div>` : `<div><span class="icon"></span>${line(width)}</div>`,
    )
    .join('');

/**
 * Keys are file names in the public folder, values the HTML of the body. The bars beside the
 * shortcuts get uneven widths from the remainder of index * 17 by 30: 70, 87, 74, 91 and 78 px.
 */
const pictures = {
  'shortcut-onboarding-open-settings.png': `<nav>${sidebar('Keyboard', 4)}</nav><main><h1>Keyboard</h1>
    ${[70, 96, 58, 84].map((width) => `<p>${line(width)}</p>`).join('')}<span class="button">Keyboard Shortcuts…</span></main>`,
  'shortcut-onboarding-macos.png': `<nav>${sidebar('Screenshots', 3)}</nav><main><h1>Screenshots</h1>
    ${['⇧⌘3', '⌃⇧⌘3', '⇧⌘4', '⌃⇧⌘4', '⇧⌘5']
      .map((keys, index) => `<p><span class="box"></span>${line(70 + ((index * 17) % 30))}<kbd>${keys}</kbd></p>`)
      .join('')}</main>`,
};

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
/**
 * Saves pictures of 574 × 384 pixels. The height repeats that of the body in STYLE, so change both
 * together.
 */
const page = await browser.newPage({ viewport: { width: 287, height: 192 }, deviceScaleFactor: 2 });
for (const [name, content] of Object.entries(pictures)) {
  await page.setContent(`<!doctype html><style>${STYLE}</style>${content}`);
  // The browser loads a font only once text uses it, so an earlier screenshot could show a
  // fallback font.
  await page.evaluate(() => document.fonts.ready);
  await page.screenshot({ path: path.join(publicFolder, name) });
}
await browser.close();
