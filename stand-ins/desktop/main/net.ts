import type { Net } from 'electron';
import { fetchFile } from '../page-server/file-response';

export const net = {
  /** `file:` addresses are answered here, in ranges too; everything else goes over the network. */
  async fetch(input: string | Request, options?: RequestInit): Promise<Response> {
    const request = new Request(input, options);
    return request.url.startsWith('file:') ? fetchFile(request) : fetch(request);
  },
  isOnline: () => true,
} satisfies Pick<Net, 'fetch' | 'isOnline'>;
