/*
 * Keeps the list of saved projects and the actions on them in a small store that each mounted user
 * of the hook creates for itself. Loading reads through the shared list cache, and a successful
 * rename or deletion updates both store and cache without a reload. Opening changes only
 * `openingPath`, which marks the card in question.
 */
import { useEffect, useState } from 'react';
import { messageOf } from '#contracts/base/message-of';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore, useStore } from '#page-services/store';
import { useLibrary } from '../data/library-context';
import type { LibraryActionResult } from '../data/library-state';
import type { ListCache } from '../data/list-cache';

interface ProjectsState {
  /** Saved projects, or null while they are loading for the first time. */
  projects: DashboardProjectEntry[] | null;
  /** Path of the project that is being opened, until its editor is visible. */
  openingPath: string | null;
}

/**
 * Called after an action has succeeded, hence the fixed `success: true`.
 */
const trackProjectAction = (action: 'open' | 'rename' | 'delete', { kind }: DashboardProjectEntry) =>
  trackEvent('project_action', { action, success: true, project_type: kind });

function createProjects(cache: ListCache<DashboardProjectEntry>) {
  const bridge = getPageBridge();
  const store = createStore<ProjectsState>({ projects: null, openingPath: null });

  // Puts the successors in the place of the project with this path. In a list a, b, c, `replace(b,
  // b2)` gives a, b2, c, and `replace(b)` without successors gives a, c.
  function replace({ path }: DashboardProjectEntry, ...successors: DashboardProjectEntry[]): void {
    const projects = (store.getState().projects ?? []).flatMap((each) => (each.path === path ? successors : each));
    // The cache gets the new list too, because the next mount starts with an unforced read from
    // it.
    cache.prime(projects);
    store.update({ projects });
  }

  return {
    store,
    async load(force: boolean): Promise<void> {
      // A failed read counts as an empty list, so the placeholder doesn't stay forever.
      store.update({ projects: await cache.read(force).catch(() => []) });
    },
    async open(project: DashboardProjectEntry): Promise<void> {
      // One project opens at a time; further requests are dropped, not queued.
      if (store.getState().openingPath !== null) return;
      store.update({ openingPath: project.path });
      // A rejected call is turned into an ordinary failed answer. The code below then runs in both
      // cases, and `openingPath` can't stay set and block later attempts.
      const result = await bridge
        .dashboardOpenProject(project.path)
        .catch((error) => ({ ok: false, error: messageOf(error) }));
      store.update({ openingPath: null });
      // An empty error text is replaced by the general message, while a failed answer without
      // `error` shows no alert.
      if (result.ok) trackProjectAction('open', project);
      else if ('error' in result) alert(result.error || "Couldn't open this project.");
    },
    // Refusals come back as a result for the dialog to show. `replace` searches by the path of the
    // old entry, since the renamed one may have another.
    async rename(project: DashboardProjectEntry, title: string): Promise<LibraryActionResult> {
      const result = await bridge.dashboardRenameProject(project.path, title);
      if (!result.ok) return { ok: false, message: result.error };
      replace(project, result.project);
      trackProjectAction('rename', project);
      return result;
    },
    async confirmAndRemove(project: DashboardProjectEntry): Promise<void> {
      if (!confirm(`Delete "${project.title}" and its source file?`)) return;
      const result = await bridge.dashboardDeleteProject(project.path);
      if (!result.ok) return alert(result.error);
      replace(project);
      trackProjectAction('delete', project);
    },
  };
}

export type ProjectActions = ReturnType<typeof createProjects>;

/** Returns the saved projects. Reloads them when they have changed and whenever the window gets the focus. */
export function useProjects() {
  const { projectsListCache } = useLibrary();
  // The initializer runs once per mount, so `actions` keeps its identity. The effect below and the
  // memoized cards depend on that.
  const [actions] = useState(() => createProjects(projectsListCache));
  useEffect(() => {
    const reload = () => void actions.load(true);
    // The first load may be answered from the cache. Reloads after a focus or a change force a
    // fresh read.
    void actions.load(false);
    addEventListener('focus', reload);
    const unsubscribe = getPageBridge().onProjectsChanged(reload);
    return () => {
      removeEventListener('focus', reload);
      unsubscribe();
    };
  }, [actions]);
  return { ...useStore(actions.store, (state) => state), actions };
}
