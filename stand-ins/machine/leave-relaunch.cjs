// Loaded by the runtime before the application. A relaunch of its own would outlive the services that its starter ends
// with it, so the starter is asked for one.
const { app } = require('electron');

app.relaunch = () => process.send('relaunch');
