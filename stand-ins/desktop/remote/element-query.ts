/*
 * Finds elements in an inspected page and returns the ids of their remote objects. A role query
 * asks the accessibility tree, while the other kinds become a JavaScript expression that yields an
 * array in the page. Exceptions in evaluated expressions become a `FatalError`, so `until` gives
 * up at once instead of repeating a broken query.
 */
import type { Protocol } from 'devtools-protocol';
import { FatalError } from './deadline';

/** Describes an element as a person or a screen reader does. `name` and `text` must match completely. */
export type ElementQuery =
  { role: string; name?: string } | { text: string } | { testId: string } | { label: string } | { css: string };

/** Sends a command of the debugging protocol to a page. */
export type Inspect = <Command extends keyof CommandAnswers>(
  command: Command,
  params?: object,
) => Promise<CommandAnswers[Command]>;

/**
 * `Inspect` takes its commands and answer types from here, so a new command needs an entry first.
 */
export interface CommandAnswers {
  'Accessibility.queryAXTree': Protocol.Accessibility.QueryAXTreeResponse;
  'DOM.resolveNode': Protocol.DOM.ResolveNodeResponse;
  'Page.crash': undefined;
  'Runtime.callFunctionOn': Protocol.Runtime.CallFunctionOnResponse;
  'Runtime.evaluate': Protocol.Runtime.EvaluateResponse;
  'Runtime.getProperties': Protocol.Runtime.GetPropertiesResponse;
}

/** Finds the innermost visible elements with exactly this text. */
const BY_TEXT = `(text) => [...document.querySelectorAll('body *')].filter((element) =>
  element.innerText?.trim() === text && element.checkVisibility() &&
  ![...element.children].some((child) => child.innerText?.trim() === text))`;

/**
 * Leaves out labels without a control. Unlike the search by text, it doesn't check visibility.
 */
const BY_LABEL = `(text) => [...document.querySelectorAll('label')]
  .filter((label) => label.innerText.trim() === text && label.control).map((label) => label.control)`;

const expressionOf = (query: Exclude<ElementQuery, { role: string }>): string => {
  if ('text' in query) return `(${BY_TEXT})(${JSON.stringify(query.text)})`;
  if ('label' in query) return `(${BY_LABEL})(${JSON.stringify(query.label)})`;
  // The test id `save` gives `[data-testid="save"]`. The next line quotes the whole selector
  // again, this time as a JavaScript string.
  const selector = 'css' in query ? query.css : `[data-testid=${JSON.stringify(query.testId)}]`;
  return `[...document.querySelectorAll(${JSON.stringify(selector)})]`;
};

export function resultOf({
  result,
  exceptionDetails,
}: Protocol.Runtime.EvaluateResponse): Protocol.Runtime.RemoteObject {
  if (exceptionDetails) throw new FatalError(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result;
}

async function byRole(inspect: Inspect, role: string, name: string | undefined): Promise<string[]> {
  // The accessibility query needs a root to search below, and the document's object id provides
  // it.
  const { objectId } = resultOf(await inspect('Runtime.evaluate', { expression: 'document' }));
  const { nodes } = await inspect('Accessibility.queryAXTree', { objectId, role, accessibleName: name });
  // A node without a DOM id couldn't be resolved to an element.
  const shown = nodes.filter(({ ignored, backendDOMNodeId }) => !ignored && backendDOMNodeId !== undefined);
  // The requests run together, but `Promise.all` keeps the order of the nodes.
  const resolved = await Promise.all(
    shown.map(({ backendDOMNodeId }) => inspect('DOM.resolveNode', { backendNodeId: backendDOMNodeId })),
  );
  return resolved.map(({ object }) => object.objectId!);
}

/** Returns the ids of all matching elements, in document order. */
export async function findElements(inspect: Inspect, query: ElementQuery): Promise<string[]> {
  if ('role' in query) return byRole(inspect, query.role, query.name);
  // Doesn't ask for the value itself, so the answer refers to the array by an object id.
  const { objectId } = resultOf(await inspect('Runtime.evaluate', { expression: expressionOf(query) }));
  const { result } = await inspect('Runtime.getProperties', { objectId, ownProperties: true });
  // An array's own properties include `length`. With two matches, `0` and `1` are kept and
  // `length` is dropped; with none, the result is empty.
  return result.filter(({ name }) => /^\d+$/.test(name)).map(({ value }) => value!.objectId!);
}
