#!/usr/bin/env bash
# Fails when includes run in a circle between the folders of src, and names the folders.
set -euo pipefail
cd "$(dirname "$0")/../src"
git grep '^#include "' | sed -E 's|^(.*)/[^/]*:#include "(.*)/[^/]*".*|\1 \2|' | sort -u | tsort >/dev/null
