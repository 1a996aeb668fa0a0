// Runs the cloud by itself: `node dist/stand-ins/cloud/run.js [--data FOLDER] [--port NUMBER]`.
import { parseArgs } from 'node:util';
import { startCloud } from './cloud';

const { values } = parseArgs({ options: { data: { type: 'string' }, port: { type: 'string', default: '0' } } });

const cloud = await startCloud({ ...(values.data && { dataFolder: values.data }), backendPort: Number(values.port) });
for (const [name, value] of Object.entries(cloud.environment)) console.log(`${name}=${value}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void cloud.close());
