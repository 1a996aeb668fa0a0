/*
 * Builds the application's menu bar as one template and installs it whole. Labels, check marks and
 * the presence of the development and crash-test items are read from the shared state while the
 * template is built, so a later change shows only after another build. Clicks on the Dashboard
 * item, in contrast, look up their service when they happen. The Edit menu and the item for moving
 * to a display come from their own modules.
 */
import { app, Menu, type MenuItemConstructorOptions } from 'electron';
import { appState } from '../../app-state';
import { services } from '../../services';
import { crashActiveEditorRendererForTesting, crashMainProcessForTesting } from '../diagnostics/crash-tests';
import { setAlwaysOpenExportTelemetryDevTools } from '../preferences/preferences-service';
import { checkForAppUpdates } from '../updates/app-updater';
import { buildMoveToDisplayMenuItem } from '../windows/move-to-display';
import { buildEditMenu } from './edit-menu';

const separator: MenuItemConstructorOptions = { type: 'separator' };

/**
 * The label and the enabled state are read here, so the application's name must be set before the
 * first build.
 */
const buildNameMenu = (): MenuItemConstructorOptions => ({
  label: app.name,
  submenu: [
    { role: 'about' },
    separator,
    {
      label: 'Check for Updates...',
      enabled: app.isPackaged,
      click: () => checkForAppUpdates({ force: true, interactive: true }),
    },
    separator,
    { role: 'services' },
    separator,
    { role: 'hide' },
    { role: 'hideOthers' },
    { role: 'unhide' },
    separator,
    { role: 'quit' },
  ],
});

const buildDevelopmentItems = (): MenuItemConstructorOptions[] => [
  { role: 'reload' },
  { role: 'forceReload' },
  { role: 'toggleDevTools' },
  separator,
  {
    label: 'Always Open Export Telemetry DevTools',
    type: 'checkbox',
    checked: appState.preferences.alwaysOpenExportTelemetryDevTools,
    // Electron has already flipped the check mark when it calls this, so `checked` is the new
    // value: a click on an unchecked item passes `true`.
    click: ({ checked }) => setAlwaysOpenExportTelemetryDevTools(checked),
  },
  separator,
];

/**
 * One constant serves all builds, because nothing in it depends on the state; `buildViewMenu`
 * decides whether it appears.
 */
const crashTestItems: MenuItemConstructorOptions[] = [
  {
    label: 'Test Crash',
    submenu: [
      { label: 'Active Editor Renderer', click: () => void crashActiveEditorRendererForTesting() },
      { label: 'Entire App', click: () => void crashMainProcessForTesting() },
    ],
  },
  separator,
];

/**
 * Spreads an empty list where a group is switched off. Each group brings its own separator at its
 * end, so none is left over without its group.
 */
const buildViewMenu = (): MenuItemConstructorOptions => ({
  label: 'View',
  submenu: [
    ...(appState.isDev ? buildDevelopmentItems() : []),
    ...(appState.crashTestsEnabled ? crashTestItems : []),
    // Disabled menu items for the browser's zoom shortcuts, which would otherwise change the pages' fixed zoom.
    { label: 'Actual Size', enabled: false, accelerator: 'CmdOrCtrl+0' },
    { label: 'Zoom In', enabled: false, accelerator: 'CmdOrCtrl+Shift+=' },
    { label: 'Zoom Out', enabled: false, accelerator: 'CmdOrCtrl+-' },
    separator,
    { role: 'togglefullscreen' },
  ],
});

const buildWindowMenu = (): MenuItemConstructorOptions => ({
  role: 'windowMenu',
  submenu: [
    { role: 'minimize' },
    { role: 'zoom' },
    separator,
    buildMoveToDisplayMenuItem(),
    separator,
    {
      label: 'Dashboard',
      accelerator: 'CmdOrCtrl+Shift+L',
      click: () => services.libraryWindow.createLibraryWindow(),
    },
    separator,
    { role: 'front' },
    // At the end of this menu, macOS adds the open windows.
  ],
});

/** Builds the application menu. Call this again when something that the menu shows has changed. */
export function buildApplicationMenu(): void {
  Menu.setApplicationMenu(
    Menu.buildFromTemplate([
      buildNameMenu(),
      { role: 'fileMenu' },
      buildEditMenu(),
      buildViewMenu(),
      buildWindowMenu(),
    ]),
  );
}
