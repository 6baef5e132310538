/** Turns a report into a PDF, or into text for character printers. */
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { encodeBytes, toBase64 } from '../../src/platform/codePages.ts';
import type { ReportContent } from '../core.ts';

/**
 * Lays out the same `ReportContent` in two ways and returns both as base64. `createPrinterText`
 * counts characters and lines: it builds all lines first, then cuts them into pages. `createPdf`
 * draws row by row and uses the column widths only as shares of the page's width. Both repeat the
 * column heads on every page that their row loop begins, and print the details once.
 */
const LINES_PER_PAGE = 60;
/** Cuts or pads a text to this width; 'right' aligns it to the right. */
const padCell = (text: string, width: number, side?: 'right') =>
  side ? text.slice(0, width).padStart(width) : text.slice(0, width).padEnd(width);

/**
 * Returns a report for a character printer, as base64 of code page 857. It begins with the code for condensed print,
 * and each page ends with a form feed.
 */
export function createPrinterText({ title, details, columns, rows, totals }: ReportContent): string {
  const line = (cells: string[]) =>
    columns.map(([, width, side], at) => padCell(cells[at]!, width, side)).join(' ');
  // Widths plus one space between columns: the sum starts at -1 because the last column has no
  // space after it, so 10 and 14 give 25. The title's line needs at least 12 more characters, for
  // the page number.
  const width = Math.max(
    columns.reduce((sum, [, one]) => sum + one + 1, -1),
    title.length + 12,
  );
  const rule = '─'.repeat(width);
  const head = (page: number) => [
    padCell(title, width - 12) + `Sayfa ${page}`.padStart(12),
    ...(page === 1 ? details.map(([name, value]) => `${name.padEnd(14)}: ${value}`) : []),
    rule,
    line(columns.map(([name]) => name)),
    rule,
  ];
  const left = rows.map(line);
  // The sums join the same queue as the rows, so they are cut into pages too, and a report without
  // rows still gets a page. Name, space and value fill the whole width: with 60 that is 42 + 1 +
  // 17.
  left.push(rule, ...totals.map(([name, value]) => `${name.padStart(width - 18)} ${value.padStart(17)}`));
  let text = '\x1b\x0f';
  // Each round takes out as many lines as the head leaves room for. With two details the first
  // head has 6 lines and leaves 54; later heads have 4 and leave 56.
  for (let page = 1; left.length; page++) {
    const top = head(page);
    text += `${[...top, ...left.splice(0, LINES_PER_PAGE - top.length)].join('\n')}\n\f`;
  }
  // Code page 857 has the Turkish letters and also the line character of the rules.
  return toBase64(encodeBytes(text, 857));
}

// Loaded when the first PDF is wanted.
const requireModule = createRequire(join(process.cwd(), 'demo-server/'));
/**
 * Gives the path of a font file: '' for the regular one, '-Bold' for the bold one. The fonts built
 * into PDF readers lack letters such as ğ, ş and İ in pdfkit's encoding, so these are embedded.
 */
const fontFile = (name: string) => requireModule.resolve(`dejavu-fonts-ttf/ttf/DejaVuSans${name}.ttf`);

/** Returns a report as a PDF, in base64. */
export function createPdf({ title, details, columns, rows, totals }: ReportContent): string {
  const PDFDocument = requireModule('pdfkit');
  const doc = new PDFDocument({ size: 'A4', margin: 40, info: { Title: title } });
  doc.registerFont('plain', fontFile('')).registerFont('bold', fontFile('-Bold'));
  // The page without its two margins of 40.
  const width = doc.page.width - 80;
  const letters = columns.reduce((sum, [, one]) => sum + one, 0);
  const rule = () =>
    doc
      .moveTo(40, doc.y)
      .lineTo(40 + width, doc.y)
      .lineWidth(0.5)
      .stroke();
  const line = (cells: string[]) => {
    const top = doc.y;
    let x = 40;
    for (const [at, [, one, side]] of columns.entries()) {
      // A column's share of the width: 40 of 58 letters gets 40/58 of it.
      const room = (one / letters) * width;
      // The fixed `top` keeps all cells on one line. The height and the ellipsis cut a long text
      // instead of wrapping it into the next row, and the 6 points keep columns apart.
      doc.text(cells[at], x, top, { width: room - 6, height: 11, ellipsis: true, align: side ?? 'left' });
      x += room;
    }
    // `text` has moved the cursor to the last cell, so it is put back to the margin, one row
    // further down.
    doc.x = 40;
    doc.y = top + 15;
  };
  // Leaves the plain font set, which the rows after it rely on.
  const head = () => {
    doc.font('bold').fontSize(8);
    rule();
    doc.y += 4;
    line(columns.map(([name]) => name));
    rule();
    doc.y += 4;
    doc.font('plain');
  };

  doc.font('bold').fontSize(16).text(title).moveDown(0.5).fontSize(9);
  for (const [name, value] of details)
    doc.font('bold').text(`${name}: `, { continued: true }).font('plain').text(value);
  doc.moveDown();
  head();
  for (const row of rows) {
    // Checked before the row is drawn, because pdfkit would otherwise break the page by itself,
    // between cells and without a head.
    if (doc.y > doc.page.height - 70) {
      doc.addPage();
      head();
    }
    line(row);
  }
  // Keeps the sums together: two of them need 60 + 32 points above the page's end.
  if (doc.y > doc.page.height - 60 - totals.length * 16) doc.addPage();
  rule();
  doc.y += 6;
  doc.font('bold').fontSize(10);
  for (const [name, value] of totals) {
    const top = doc.y;
    doc.text(name, 40, top, { width: width - 120, align: 'right' });
    doc.text(value, 40 + width - 110, top, { width: 110, align: 'right' });
    doc.y = top + 16;
  }
  // Must come before the reading: it completes the document in the stream. `read` then hands out
  // the pieces until it returns null.
  doc.end();
  const parts: Buffer[] = [];
  for (let part = doc.read(); part; part = doc.read()) parts.push(part);
  return Buffer.concat(parts).toString('base64');
}
