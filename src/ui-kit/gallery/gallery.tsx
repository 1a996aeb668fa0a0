/*
 * Runs as soon as the page loads and reports through attributes of the body, which a program that
 * drives the browser can read.
 */
import type { ReactNode } from 'react';
import { showPage } from '../layout/show-page';
import type { Pictures } from './picture';

/** Shows the picture that the URL names, or lists all pictures in an attribute. */
const files = import.meta.glob<{ default: Pictures }>('/src/**/*.gallery.tsx');

async function listPictures() {
  const lists = await Promise.all(
    Object.entries(files).map(async ([file, load]) =>
      Object.entries((await load()).default).map(([name, picture]) => ({ file, name, ...picture })),
    ),
  );
  // JSON leaves out `show`, as it is a function; sizes and selectors remain.
  document.body.dataset.pictures = JSON.stringify(lists.flat());
}

async function showPicture(file: string, name: string) {
  const picture = (await files[file]!()).default[name]!;
  const content = await picture.show();
  if (content instanceof Element) document.body.append(content);
  else await showPage(content as ReactNode);
  await document.fonts.ready;
  // The second callback runs a frame later, so the browser could render the content once before
  // the page counts as ready.
  requestAnimationFrame(() => requestAnimationFrame(() => document.body.setAttribute('data-ready', '')));
}

const request = new URLSearchParams(location.search);
const file = request.get('file');
await (file ? showPicture(file, request.get('name') ?? '') : listPictures());
