#pragma once

bool measurePages(); // false when the sample can't be read
