import { contextBridge } from 'electron';
import { channelMembers } from './channel-members';
import { mainMembers } from './main-members';

contextBridge.exposeInMainWorld('pageBridge', { ...channelMembers('main'), ...mainMembers });
