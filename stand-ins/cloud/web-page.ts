/*
 * Builds complete HTML answers with a built-in style sheet, so that a page needs no further
 * request for its looks. The title is escaped here, but the content is inserted as it is: callers
 * must escape the values that they put into it.
 */
import type { Answer } from './http-service';

/**
 * Uses numeric references, so "<b>" becomes "&#60;b&#62;". Both kinds of quotes are covered, which
 * makes the result fit for attribute values too.
 */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

const STYLE = `
  body { max-width: 440px; margin: 12vh auto; padding: 0 20px; background: #f4f5f7; color: #1b1d22;
    font: 15px/1.5 system-ui, sans-serif; }
  h1 { margin: 0; font-size: 22px; }
  p, small { color: #5c616d; }
  small { display: block; }
  .card { display: block; margin: 8px 0; padding: 12px 16px; border: 1px solid #dcdfe5; border-radius: 10px;
    background: #fff; color: inherit; text-decoration: none; }
  a.card:hover { border-color: #0077dd; }
  form.card { display: flex; gap: 8px; }
  input { flex: 1; border: 0; outline: 0; font: inherit; }
  button { padding: 6px 14px; border: 0; border-radius: 8px; background: #0077dd; color: #fff; font: inherit; }`;

/** A plain HTML page of the local services. `content` is HTML. */
export const webPage = (title: string, content: string): Answer => ({
  status: 200,
  body: `<!doctype html><html lang="en"><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style>${STYLE}</style><h1>${escapeHtml(title)}</h1>${content}</html>`,
});
