/*
 * Publishes as `pageBridge` just those channel members that belong to the permissions bridge.
 */
import { contextBridge } from 'electron';
import { channelMembers } from './channel-members';

contextBridge.exposeInMainWorld('pageBridge', channelMembers('permissions'));
