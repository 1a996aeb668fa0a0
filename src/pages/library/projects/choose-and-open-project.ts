/*
 * Lets the user choose a project and opens it. An answer that is not ok but carries no `error`
 * ends silently, without an alert.
 */
import { getPageBridge } from '#page-services/page-bridge';

export async function chooseAndOpenProject(): Promise<void> {
  const bridge = getPageBridge();
  const choice = await bridge.dashboardChooseProject();
  const outcome = choice.ok ? await bridge.dashboardOpenProject(choice.project.path) : choice;
  if ('error' in outcome) alert(outcome.error);
}
