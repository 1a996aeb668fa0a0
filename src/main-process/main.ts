import { app } from 'electron';
import { loadApplication } from './lifecycle/load-application';
import { identifyApplication } from './shell/launch/application-identity';
import { ignoreSwitchesOfOthers } from './shell/launch/command-line-switches';

ignoreSwitchesOfOthers();

// The lock belongs to the user-data folder, which is chosen first.
identifyApplication();

// A second launch has handed over its arguments by asking for the lock. It leaves before it has anything to clean up:
// its own quit would mark the running application's state as cleanly ended.
if (app.requestSingleInstanceLock()) loadApplication();
else app.exit(0);
