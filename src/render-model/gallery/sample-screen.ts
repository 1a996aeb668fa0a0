/** A typical recorded screen: a window with text, numbers and a chart, at 1920 × 1080 pixels. */
export const SCREEN_WIDTH = 1920;
/**
 * The sidebar and the backgrounds follow this size, but the cards, chart, table and notes sit at
 * fixed pixel positions, so changing it doesn't rearrange them.
 */
export const SCREEN_HEIGHT = 1080;

const FONT = '"Inter Variable", Inter, Arial, sans-serif';
const ink = '#1C2333';
const faint = '#8590A6';
const accent = '#4F6BFF';

type Context = OffscreenCanvasRenderingContext2D;

/**
 * Leaves the rectangle as the current path after filling it. Callers that want an outline call
 * `stroke()` straight afterwards, before anything else begins a new path.
 */
const box = (context: Context, color: string, x: number, y: number, width: number, height: number, radius = 0) => {
  context.fillStyle = color;
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
  context.fill();
};

/**
 * `y` is the baseline of the text, since no code here changes the context's `textBaseline`. `x` is
 * the left edge, right edge or centre, depending on the alignment.
 */
type TextPlace = [text: string, x: number, y: number, size: number, weight?: number, color?: string];

/**
 * Relies on `textAlign` being 'start', which is why `writeAligned` puts that value back after its
 * own text.
 */
const write = (context: Context, ...[text, x, y, size, weight = 500, color = ink]: TextPlace): void => {
  context.fillStyle = color;
  context.font = `${weight} ${size}px ${FONT}`;
  context.fillText(text, x, y);
};

/** Writes text that is right-aligned or centred at a position. */
const writeAligned = (context: Context, align: 'right' | 'center', ...[text, x, ...rest]: TextPlace): void => {
  context.textAlign = align;
  write(context, text, x, ...rest);
  context.textAlign = 'start';
};

const drawSidebar = (context: Context): void => {
  box(context, '#F4F6FB', 0, 64, 300, SCREEN_HEIGHT - 64);
  const entries = ['Overview', 'Customers', 'Invoices', 'Reports', 'Team', 'Settings'];
  for (const [index, entry] of entries.entries()) {
    // Rows are 52 pixels apart. The selected row, index 3, has y = 264: its highlight covers 258
    // to 302 and its icon 270 to 290, both centred on 280.
    const y = 108 + index * 52;
    if (index === 3) box(context, '#E2E8FF', 16, y - 6, 268, 44, 10);
    box(context, index === 3 ? accent : '#C3CADB', 34, y + 6, 20, 20, 6);
    write(context, entry, 70, y + 23, 18, index === 3 ? 600 : 500, index === 3 ? accent : ink);
  }
};

const drawCards = (context: Context): void => {
  const cards = [
    ['Revenue', '€ 184,320', '+12.4 %', '#1FA971'],
    ['New customers', '1,268', '+4.1 %', '#1FA971'],
    ['Open invoices', '37', '−9.0 %', '#E0574F'],
  ] as const;
  for (const [index, [label, value, change, color]] of cards.entries()) {
    // Cards start at 348, 862 and 1376. With a width of 490 this leaves gaps of 24, and the chart
    // and table below line up with the same edges (1352, 1376 and 1866).
    const x = 348 + index * 514;
    box(context, '#FFFFFF', x, 180, 490, 150, 16);
    context.strokeStyle = '#E3E8F2';
    context.lineWidth = 1;
    // Outlines the card through the path that `box` has just left behind, so no drawing may come
    // between the two.
    context.stroke();
    write(context, label, x + 28, 222, 17, 500, faint);
    write(context, value, x + 28, 282, 42, 650);
    writeAligned(context, 'right', change, x + 462, 282, 18, 600, color);
  }
};

const drawChart = (context: Context): void => {
  box(context, '#FFFFFF', 348, 354, 1004, 420, 16);
  context.strokeStyle = '#E3E8F2';
  context.stroke();
  write(context, 'Revenue by week', 376, 400, 20, 600);
  // Five grid lines from y = 450 to 730, the same span that the curve and its gradient use.
  for (let line = 0; line < 5; line++) box(context, '#EEF1F7', 376, 450 + line * 70, 948, 1);
  const values = [38, 52, 47, 66, 61, 80, 74, 92, 88, 112, 105, 128, 140, 134, 158, 171];
  // Spreads 16 values over 15 steps of 63.2 pixels, from x = 376 to 1324. The value 38 lands at y
  // = 669.2 and 171 at 456.4; anything above 175 would rise over the top grid line.
  const points = values.map((value, index) => [376 + (index * 948) / 15, 730 - value * 1.6] as const);
  for (const [index, [x]] of points.entries()) {
    // Labels weeks 4, 7, 10, 13 and 16. Right alignment keeps the last one from running past the
    // end of the curve at 1324.
    if (index % 3 === 0 && index > 0) writeAligned(context, 'right', `Week ${index + 1}`, x, 756, 14, 500, faint);
  }
  const area = context.createLinearGradient(0, 450, 0, 730);
  area.addColorStop(0, 'rgba(79, 107, 255, 0.28)');
  area.addColorStop(1, 'rgba(79, 107, 255, 0)');
  context.beginPath();
  // On an empty path the first `lineTo` only sets the starting point, so no separate `moveTo` is
  // needed.
  for (const [x, y] of points) context.lineTo(x, y);
  context.strokeStyle = accent;
  context.lineWidth = 4;
  context.lineJoin = 'round';
  context.stroke();
  // The curve is stroked before these two corners join the path. In the other order, the thick
  // line would also run down the right side and along the bottom.
  context.lineTo(1324, 730);
  context.lineTo(376, 730);
  context.fillStyle = area;
  context.fill();
};

const drawTable = (context: Context): void => {
  box(context, '#FFFFFF', 1376, 354, 490, 650, 16);
  context.strokeStyle = '#E3E8F2';
  // Has to be set again, because `drawChart` leaves the line width at 4.
  context.lineWidth = 1;
  context.stroke();
  write(context, 'Latest payments', 1404, 400, 20, 600);
  const names = ['Ada Berg', 'Ben Okafor', 'Carla Ruiz', 'Dmitri Volkov', 'Elif Demir', 'Finn Larsen', 'Grace Lin'];
  for (const [index, name] of names.entries()) {
    const y = 450 + index * 76;
    // A radius of half the side turns the 44-pixel square into a circle, centred at x = 1426,
    // where the initials are centred too. The hue moves from 215 to 359 over the seven rows.
    box(context, `hsl(${215 + index * 24} 48% 58%)`, 1404, y - 10, 44, 44, 22);
    // Keeps just the capitals A to Z, so 'Ada Berg' becomes 'AB'. A name with an accented initial
    // would lose that letter.
    writeAligned(context, 'center', name.replace(/[^A-Z]/g, ''), 1426, y + 18, 16, 600, '#FFFFFF');
    write(context, name, 1464, y + 8, 18, 600);
    write(context, `Invoice ${2041 + index * 7}`, 1464, y + 32, 15, 450, faint);
    // The fixed locale gives the same digit grouping on every machine: the last row reads '€
    // 3,142'.
    writeAligned(context, 'right', `€ ${(1240 + index * 317).toLocaleString('en')}`, 1838, y + 18, 18, 600);
  }
};

export const drawSampleScreen = async (): Promise<OffscreenCanvas> => {
  // Canvas text doesn't wait for a font to load; without this step the first drawing could use a
  // fallback font. It needs `document`, so this function can't run in a worker.
  await document.fonts.load(`600 20px ${FONT}`);
  const context = new OffscreenCanvas(SCREEN_WIDTH, SCREEN_HEIGHT).getContext('2d', { alpha: false })!;
  // Later shapes cover earlier ones, so the background and the title bar come before everything
  // that lies on them.
  box(context, '#FAFBFE', 0, 0, SCREEN_WIDTH, SCREEN_HEIGHT);
  box(context, '#FFFFFF', 0, 0, SCREEN_WIDTH, 64);
  box(context, '#E3E8F2', 0, 63, SCREEN_WIDTH, 1);
  for (const [index, color] of ['#FF5F57', '#FEBC2E', '#28C840'].entries()) {
    context.fillStyle = color;
    context.beginPath();
    context.arc(32 + index * 26, 32, 8, 0, 2 * Math.PI);
    context.fill();
  }
  write(context, 'Northwind Books', 130, 39, 19, 650);
  drawSidebar(context);
  write(context, 'Quarterly report', 348, 138, 34, 700);
  box(context, accent, 1700, 100, 166, 48, 12);
  write(context, 'Share report', 1726, 131, 18, 600, '#FFFFFF');
  drawCards(context);
  drawChart(context);
  drawTable(context);
  box(context, '#FFFFFF', 348, 798, 1004, 206, 16);
  context.strokeStyle = '#E3E8F2';
  context.lineWidth = 1;
  context.stroke();
  write(context, 'Notes', 376, 842, 20, 600);
  const notes = [
    'Renewals grew for the third quarter in a row, mostly through yearly plans.',
    'The new onboarding halves the time to the first invoice.',
    'Next step: reminders for open invoices after ten days.',
  ];
  for (const [index, note] of notes.entries()) write(context, note, 376, 884 + index * 36, 18, 450, '#4A556B');
  return context.canvas;
};
