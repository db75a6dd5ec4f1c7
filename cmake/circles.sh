#!/usr/bin/env bash
# Fails if folders of src include each other in a circle, and names them.
set -euo pipefail
cd "$(dirname "$0")/../src"
git grep '^#include "' | sed -E 's|^(.*)/[^/]*:#include "(.*)/[^/]*".*|\1 \2|' | sort -u | tsort >/dev/null
