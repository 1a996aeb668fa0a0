import { app } from 'electron';
import { loadApplication } from './lifecycle/load-application';
import { identifyApplication } from './shell/launch/application-identity';
import { ignoreSwitchesOfOthers } from './shell/launch/command-line-switches';

ignoreSwitchesOfOthers();

// Sets the user-data folder first, because the lock that allows only one running instance belongs to it.
identifyApplication();

// Requesting the lock passes the arguments to the running application. A second instance exits immediately, because a
// normal quit would mark the running application as cleanly closed.
if (app.requestSingleInstanceLock()) loadApplication();
else app.exit(0);
