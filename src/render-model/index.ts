/* Everything that pages, workers and the main process take from the render model, a line for each module. */
export * from './colors';
export * from './easing';
export { analyticalSpringStep, type SpringConfig, type SpringState } from './spring';
